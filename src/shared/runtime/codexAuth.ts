import { trimmedText } from '../cowork/text';
import { isRecord } from '../json';

/** In `CODEX_HOME`: the user's sign-in with a ChatGPT account. */
export const CODEX_AUTH_FILE = 'auth.json';

export interface CodexTokens {
  accessToken: string;
  refreshToken: string;
  idToken?: string;
  accountId?: string;
}

/** Returns undefined if the file holds no such sign-in. Throws if it is no JSON. */
export function parseCodexAuth(text: string): CodexTokens | undefined {
  const file: unknown = JSON.parse(text);
  if (!isRecord(file) || file.auth_mode !== 'chatgpt' || !isRecord(file.tokens)) return undefined;
  const { tokens } = file;
  const textAt = (name: string) => trimmedText(tokens[name]) || undefined;
  const accessToken = textAt('access_token');
  const refreshToken = textAt('refresh_token');
  if (!accessToken || !refreshToken) return undefined;
  return { accessToken, refreshToken, idToken: textAt('id_token'), accountId: textAt('account_id') };
}

export function formatCodexAuth({ accessToken, refreshToken, idToken, accountId }: CodexTokens): string {
  const file = {
    OPENAI_API_KEY: null,
    auth_mode: 'chatgpt',
    tokens: {
      ...(idToken && { id_token: idToken }),
      access_token: accessToken,
      refresh_token: refreshToken,
      ...(accountId && { account_id: accountId }),
    },
    last_refresh: new Date().toISOString(),
  };
  return JSON.stringify(file, null, 2);
}
