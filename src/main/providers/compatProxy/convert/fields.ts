import { isRecord } from '@shared/json';

/** A JSON object that nobody has checked. */
export type Fields = Record<string, unknown>;

export const toArray = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
export const toText = (value: unknown): string => (typeof value === 'string' ? value : '');
export const toNumber = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null;

/** Copies the fields that exist, in this order. */
export const pick = (source: Fields, ...names: string[]): Fields =>
  Object.fromEntries(names.filter(name => source[name] !== undefined).map(name => [name, source[name]]));

/** Returns the arguments of a tool call as JSON text, or an empty text if there are none. */
export const normalizeFunctionArguments = (value: unknown): string =>
  typeof value === 'string' ? value : isRecord(value) ? JSON.stringify(value) : '';
