/** Takes the place of a parser that the analyser loads and that is never used here. */
export const TsSourceParser = { FileExtensions: new Set<string>() };
