import { isRecord, parseJson, recordOf } from '@shared/json';

const isCode = (value: unknown): value is string | number => typeof value === 'string' || typeof value === 'number';
const isMessage = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** Returns the error message from a provider's response. */
export function extractErrorMessage(raw: string): string {
  if (!raw) return 'Upstream API request failed';
  return extractErrorMessageFromObject(parseJson(raw)) ?? raw;
}

export function extractErrorMessageFromObject(parsed: unknown): string | null {
  if (!isRecord(parsed)) return null;
  const error = recordOf(parsed.error);
  const message = [error.message, parsed.message].find(isMessage);
  if (message) return message;
  const code = [parsed.code, error.code].find(isCode);
  return code === undefined ? null : `Upstream API request failed with code ${code}`;
}

/** Returns the error message from a part of a stream, or null if it contains none. */
export function extractStreamErrorMessage(event: string, payload: string): string | null {
  if (!payload || payload === '[DONE]') return null;
  const parsed = parseJson(payload);
  if (parsed === undefined) return event === 'error' ? payload : null;
  if (!isRecord(parsed)) return null;
  const reportsError = event === 'error' || parsed.type === 'error' || (parsed.error ?? null) !== null;
  return reportsError ? (extractErrorMessageFromObject(parsed) ?? payload) : null;
}
