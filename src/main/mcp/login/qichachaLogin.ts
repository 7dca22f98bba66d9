import { createHash, randomBytes } from 'node:crypto';
import { type Fetch, fetchSecurely } from '@main/ground/fetchSecurely';
import { isRecord, parseJson } from '@shared/json';
import type { Shell, ShellWindow } from '@shell/types';
import { startCallbackServer } from './callbackServer';

const LOGIN_TIMEOUT_MS = 5 * 60_000;
const PROBE_INTERVAL_MS = 2_000;
const REGISTRATION_TIMEOUT_MS = 30_000;
const WINDOW_SIZE = { width: 1120, height: 860 };

/** Runs in the service's page, which knows the user's key once he has signed in. */
const PROBE_SCRIPT = `(async () => {
  const parse = text => { try { return JSON.parse(text); } catch { return undefined; } };
  const stored = parse(localStorage.getItem('auth-storage'));
  const login = stored?.state?.token ?? stored?.token;
  const answer = { href: location.href, loginTokenPresent: !!login };
  if (!login) return answer;
  const ask = async path => {
    const response = await fetch(path, { headers: { Authorization: 'Bearer ' + login }, cache: 'no-store' });
    return parse(await response.text())?.data?.token;
  };
  const apiKey = (await ask('/api/user/info')) || (await ask('/api/user-credit/credit'));
  return { ...answer, apiKey };
})()`;

export interface LoginDeps {
  windows: Pick<Shell['windows'], 'create'>;
  fetch: Fetch;
  /** The service's address, without a slash at its end. */
  issuer: string;
}

/** Lets the user sign in to the company-data service in a window of its own, and returns his key for it. */
export async function startQichachaMcpApiKeyLogin(deps: LoginDeps, owner?: ShellWindow): Promise<string> {
  const state = randomBytes(32).toString('base64url');
  const callback = await startCallbackServer(state);
  try {
    const clientId = await registerClient(deps, callback.redirectUrl);
    console.log('[QichachaMCP] opening OAuth login window');
    return await waitForKey(deps, authorizationUrl(deps.issuer, { clientId, state, ...callback }), owner);
  } finally {
    callback.close();
  }
}

async function registerClient({ fetch, issuer }: LoginDeps, redirectUrl: string): Promise<string> {
  const answer = await fetchSecurely(fetch, `${issuer}/oauth/register`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({
      client_name: 'Kelvra Vorlo Code',
      redirect_uris: [redirectUrl],
      grant_types: ['authorization_code', 'refresh_token'],
      response_types: ['code'],
      token_endpoint_auth_method: 'none',
    }),
    signal: AbortSignal.timeout(REGISTRATION_TIMEOUT_MS),
  });
  const client = parseJson(await answer.text());
  const clientId = isRecord(client) && typeof client.client_id === 'string' ? client.client_id.trim() : '';
  if (!answer.ok || !clientId) throw new Error(`Qichacha OAuth client registration failed: HTTP ${answer.status}`);
  return clientId;
}

function authorizationUrl(issuer: string, login: { clientId: string; redirectUrl: string; state: string }): string {
  // The key comes from the page, so nobody ever exchanges the code that this protects.
  const verifier = randomBytes(64).toString('base64url');
  const query = new URLSearchParams({
    response_type: 'code',
    client_id: login.clientId,
    redirect_uri: login.redirectUrl,
    scope: 'mcp:tools',
    state: login.state,
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
    resource: `${issuer}/mcp/company/stream`,
  });
  return `${issuer}/oauth/authorize?${query}`;
}

function waitForKey({ windows }: LoginDeps, url: string, owner?: ShellWindow): Promise<string> {
  const { x = 0, y = 0, width = WINDOW_SIZE.width, height = WINDOW_SIZE.height } = owner?.bounds ?? {};
  const window = windows.create({
    url,
    title: 'Qichacha MCP Authorization',
    bounds: {
      ...WINDOW_SIZE,
      x: Math.max(0, Math.round(x + (width - WINDOW_SIZE.width) / 2)),
      y: Math.max(0, Math.round(y + (height - WINDOW_SIZE.height) / 2)),
    },
    background: '#ffffff',
    bridge: false,
    owner,
    profile: 'fresh',
  });
  return new Promise<string>((resolve, reject) => {
    const probe = async () => {
      try {
        const found = await window.page.run(PROBE_SCRIPT);
        const apiKey = isRecord(found) && typeof found.apiKey === 'string' ? found.apiKey.trim() : '';
        if (apiKey) resolve(apiKey);
      } catch {
        console.debug('[QichachaMCP] API Key probe failed');
      }
    };
    const timer = setInterval(probe, PROBE_INTERVAL_MS);
    const limit = setTimeout(() => reject(new Error('Qichacha authorization timed out.')), LOGIN_TIMEOUT_MS);
    let hasLoaded = false;
    window.page.on('loaded', () => {
      hasLoaded = true;
      void probe();
    });
    // Later failures belong to the sign-in, which the user can repeat in the window.
    window.page.on('failed', (_code, text) => hasLoaded || reject(new Error(text)));
    window.on('closed', () => {
      clearInterval(timer);
      clearTimeout(limit);
      reject(new Error('Qichacha authorization window was closed before API Key was received.'));
    });
  }).finally(() => {
    if (!window.destroyed) void window.destroy();
  });
}
