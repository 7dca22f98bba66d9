/*
 * Turns free text into one normalized HTTP or HTTPS address, or into a code that says why there is
 * none. The whole input is tried first, and only if that fails is the text searched. Both ways go
 * through `httpAddress`.
 */
import { parseUrl } from '../url';
import type { ValueOf } from '../valueOf';

export const McpUrlProtocol = { Http: 'http:', Https: 'https:' } as const;

export const McpUrlValidationError = { Empty: 'empty', Invalid: 'invalid', Multiple: 'multiple' } as const;
export type McpUrlValidationError = ValueOf<typeof McpUrlValidationError>;

export type McpUrlNormalizationResult =
  /** `extracted` is true if the address was found in a longer text. */
  { ok: true; url: string; extracted: boolean } | { ok: false; error: McpUrlValidationError };

const URL_IN_TEXT = /https?:\/\/[^\s"'<>，。；]+/gi;
const TRAILING_PUNCTUATION = /[),.;:!?，。；：！？、]+$/;

/** Finds the HTTP address in what the user has typed or pasted. */
export function normalizeMcpServerUrlInput(input?: string | null): McpUrlNormalizationResult {
  const text = (input ?? '').trim();
  if (!text) return { ok: false, error: McpUrlValidationError.Empty };
  const whole = httpAddress(text);
  if (whole) return { ok: true, url: whole, extracted: false };

  const candidates = text.match(URL_IN_TEXT) ?? [];
  // An empty list in place of an unusable candidate makes `flatMap` drop it.
  const addresses = candidates.flatMap(candidate => httpAddress(candidate.replace(TRAILING_PUNCTUATION, '')) ?? []);
  // The set compares parsed addresses, so spellings that differ only in the case of the host count
  // once.
  const [url, ...others] = new Set(addresses);
  if (!url) return { ok: false, error: McpUrlValidationError.Invalid };
  if (others.length > 0) return { ok: false, error: McpUrlValidationError.Multiple };
  return { ok: true, url, extracted: true };
}

function httpAddress(text: string): string | undefined {
  // The standard URL parser accepts spaces in a path, so a sentence beginning with an address
  // could otherwise pass as one.
  const url = /\s/.test(text) ? undefined : parseUrl(text);
  return url && (url.protocol === McpUrlProtocol.Http || url.protocol === McpUrlProtocol.Https) ? url.href : undefined;
}
