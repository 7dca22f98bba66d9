import { textOrNothing } from '../cowork/text';
import { isRecord } from '../json';

/** In `CODEX_HOME`: the user's sign-in with a ChatGPT account. */
export const CODEX_AUTH_FILE = 'auth.json';

export interface CodexTokens {
  accessToken: string;
  refreshToken: string;
  idToken?: string;
  accountId?: string;
}

/** The functions of `node:fs` that change a file. */
interface CodexAuthFiles {
  readFileSync(path: string): Uint8Array;
  writeFileSync(path: string, content: Uint8Array, options: { flag: string }): void;
  truncateSync(path: string, length: number): void;
}

/** Returns undefined if the file is empty or holds no such sign-in. Throws if it is no JSON. */
export function parseCodexAuth(text: string): CodexTokens | undefined {
  const file: unknown = JSON.parse(text || 'null');
  if (!isRecord(file) || file.auth_mode !== 'chatgpt' || !isRecord(file.tokens)) return undefined;
  const { tokens } = file;
  const textAt = (name: string) => textOrNothing(tokens[name]);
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

/**
 * Changes an existing file in place, because the other process may have it open. If the disk has no room for the new
 * content, the old one stays.
 */
export function overwriteCodexAuth(files: CodexAuthFiles, path: string, text: string): void {
  const write = (content: Uint8Array) => {
    files.writeFileSync(path, content, { flag: 'r+' });
    files.truncateSync(path, content.length);
  };
  const old = files.readFileSync(path);
  try {
    write(new TextEncoder().encode(text));
  } catch (error) {
    write(old);
    throw error;
  }
}
