import { parseJson, recordOf } from './json';

/** Returns the claims of a token without checking its signature, or an empty record if it has none. */
export function decodeJwtPayload(token = ''): Record<string, unknown> {
  const part = token.split('.')[1] ?? '';
  try {
    const bytes = Uint8Array.from(atob(part.replaceAll('-', '+').replaceAll('_', '/')), byte => byte.charCodeAt(0));
    const claims = parseJson(new TextDecoder().decode(bytes));
    return recordOf(claims);
  } catch {
    return {};
  }
}

/** The token's expiry in milliseconds, or 0 if it names none. */
export function jwtExpiry(token: string | undefined): number {
  const { exp } = decodeJwtPayload(token);
  return typeof exp === 'number' && exp > 0 ? exp * 1_000 : 0;
}
