/** These functions read one parameter of a request. The error names it if it is missing or wrong. */
export type Params = Record<string, unknown>;

/**
 * Spaces alone count as empty, but the text is returned as it came, with any spaces around it.
 */
export function requiredText(params: Params, name: string): string {
  const value = params[name];
  if (typeof value !== 'string' || value.trim() === '') throw new Error(`${name} must be a text that is not empty`);
  return value;
}

/**
 * Null counts as missing. An empty text is allowed here and returned as such.
 */
export function optionalText(params: Params, name: string): string | undefined {
  const value = params[name];
  if (value === undefined || value === null) return undefined;
  if (typeof value !== 'string') throw new Error(`${name} must be a text`);
  return value;
}

/**
 * Fractions are rounded down, so 2.9 gives 2. Negative numbers, NaN and infinity are errors.
 */
export function optionalCount(params: Params, name: string): number | undefined {
  const value = params[name];
  if (value === undefined || value === null) return undefined;
  if (typeof value !== 'number' || !Number.isFinite(value) || value < 0) throw new Error(`${name} must be a number`);
  return Math.floor(value);
}

export function requiredFlag(params: Params, name: string): boolean {
  const value = params[name];
  if (typeof value !== 'boolean') throw new Error(`${name} must be true or false`);
  return value;
}

/**
 * Missing or null means false. Anything else must be a real boolean, so "true" and 1 are errors.
 */
export function optionalFlag(params: Params, name: string): boolean {
  const value = params[name];
  if (value === undefined || value === null) return false;
  return requiredFlag(params, name);
}

/**
 * One wrong entry rejects the whole list. An empty list is valid and differs from a missing one.
 * The array is returned itself, not a copy.
 */
export function optionalList<Item>(
  params: Params,
  name: string,
  isItem: (value: unknown) => value is Item,
): Item[] | undefined {
  const value = params[name];
  if (value === undefined || value === null) return undefined;
  if (!Array.isArray(value) || !value.every(isItem)) throw new Error(`${name} has an entry of a wrong form`);
  return value;
}

/**
 * A missing value is not among the choices either, so it gives the same error.
 */
export function oneOf<Choice extends string>(params: Params, name: string, choices: readonly Choice[]): Choice {
  const value = params[name];
  if (!choices.includes(value as Choice)) throw new Error(`${name} must be one of ${choices.join(', ')}`);
  return value as Choice;
}

/**
 * Serves as `isItem` for lists of texts, and lets empty ones pass.
 */
export const isText = (value: unknown): value is string => typeof value === 'string';
