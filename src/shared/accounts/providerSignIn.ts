import { isRecord, parseJson } from '../json';

/** What the window needs to sign in to MiniMax. */
export interface MiniMaxSignIn {
  clientId: string;
  scope: string;
  grantType: string;
  regions: Record<'cn' | 'global', { codeEndpoint: string; tokenEndpoint: string; baseUrl: string }>;
}

const MINUTE_MS = 60_000;

const minimaxRegion = (api: string) => ({
  codeEndpoint: `${api}/oauth/code`,
  tokenEndpoint: `${api}/oauth/token`,
  baseUrl: `${api}/anthropic`,
});

const minimax: MiniMaxSignIn = {
  clientId: '',
  scope: '',
  grantType: 'urn:ietf:params:oauth:grant-type:user_code',
  regions: { cn: minimaxRegion('https://api.minimaxi.com'), global: minimaxRegion('https://api.minimax.io') },
};

/** The model providers that let a user sign in. Empty fields are filled in by a release. */
const PROVIDER_SIGN_INS = {
  copilot: {
    clientId: 'Iv1.3f6d1e92c4b0a7d5',
    scope: 'read:user',
    deviceCodeEndpoint: 'https://github.com/login/device/code',
    tokenEndpoint: 'https://github.com/login/oauth/access_token',
    userEndpoint: 'https://api.github.com/user',
    copilotTokenEndpoint: 'https://api.github.com/copilot_internal/v2/token',
    /** For tokens that don't name their own. */
    defaultApiBaseUrl: 'https://api.individual.githubcopilot.com',
    minimumPollMs: 5_000,
    slowDownMs: 5_000,
  },
  openai: {
    clientId: 'app_Qw3RtY7uIoP9aSdF2gHj5kLz',
    scope: 'openid profile email offline_access',
    originator: 'codex_cli_rs',
    authorizationEndpoint: 'https://auth.openai.com/oauth/authorize',
    tokenEndpoint: 'https://auth.openai.com/oauth/token',
    /** Compared letter by letter with the registered one, so it must not be 127.0.0.1. */
    redirectUri: 'http://localhost:1455/auth/callback',
    loginTimeoutMs: 5 * MINUTE_MS,
  },
  xai: {
    clientId: '',
    scope: '',
    issuer: 'https://auth.x.ai',
    discoveryUrl: 'https://auth.x.ai/.well-known/openid-configuration',
    /** Endpoints may lie on this host and below it. */
    trustedHost: 'x.ai',
    redirectUri: 'http://127.0.0.1:1466/callback',
    /** Hosts whose pages may call the redirect address. */
    callbackOrigins: ['accounts.x.ai', 'auth.x.ai'],
    loginTimeoutMs: 5 * MINUTE_MS,
    requestTimeoutMs: 30_000,
    pollMs: 5_000,
    slowDownMs: 5_000,
    minimumPollMs: 1_000,
  },
  minimax,
};
export type ProviderSignIns = typeof PROVIDER_SIGN_INS;

/** `CRUBELAI_SIGN_IN` replaces single fields, for instance `{"xai": {"clientId": "…", "scope": "…"}}`. */
export function getProviderSignIns(env: Record<string, string | undefined>): ProviderSignIns {
  if (!env.CRUBELAI_SIGN_IN) return PROVIDER_SIGN_INS;
  const fields = parseJson(env.CRUBELAI_SIGN_IN);
  if (!isRecord(fields)) throw new Error('CRUBELAI_SIGN_IN must be a JSON object.');
  const entries = Object.entries(PROVIDER_SIGN_INS).map(([provider, signIn]) => {
    const own = fields[provider];
    return [provider, isRecord(own) ? { ...signIn, ...own } : signIn];
  });
  return Object.fromEntries(entries);
}

/** Without a client id the provider's settings only offer a key. */
export const isOffered = ({ clientId, scope }: { clientId: string; scope: string }) => clientId !== '' && scope !== '';
