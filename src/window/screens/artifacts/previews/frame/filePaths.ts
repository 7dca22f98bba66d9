/** From the last dot on, dot included, in lower case; empty for a name without one. */
export const getExtension = (name: string): string => /\.[^./\\]*$/.exec(name)?.[0].toLowerCase() ?? '';

/** The path in a file address. A path stays as it is. */
export const normalizeLocalFilePath = (path: string): string =>
  path.replace(/^file:(?:\/\/|(?=\/))/, '').replace(/^\/(?=[a-z]:)/i, '');
