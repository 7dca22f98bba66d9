import type { OpenClawProviderConfig } from '@shared/runtime';
import { aborted } from '../../run/aborted';
import { ModelFailure } from '../failure';
import { CodexSignIn, type SignIn, StoredSignIn } from './files';
import { TokenSource } from './TokenSource';

const sources = new Map<string, TokenSource>();

/** Has to be called before the first model call. */
export function openSignIns({ stateDir, codexHome }: { stateDir: string; codexHome?: string }): void {
  if (codexHome) sources.set('openai', new TokenSource('openai', new CodexSignIn(codexHome)));
  sources.set('xai', new TokenSource('xai', new StoredSignIn(stateDir, 'xai')));
}

/** Has to be waited for at the end: the provider may have replaced the old tokens, and the new ones aren't stored yet. */
export async function finishRenewals(): Promise<void> {
  await Promise.all([...sources.values()].map(source => source.finishRenewal()));
}

/** If the user has signed in to the provider instead of entering a key, adds the token to each request. */
export function withSignIn(provider: string, endpoint: OpenClawProviderConfig, send: typeof fetch): typeof fetch {
  const source = endpoint.auth === 'oauth' && !endpoint.apiKey ? sources.get(provider) : undefined;
  if (!source) return send;
  return async (url, init = {}) => {
    const { signal } = init;
    const signIn = await unlessAborted(source.current(), signal);
    try {
      return await send(url, authorize(init, signIn));
    } catch (error) {
      if (!(error instanceof ModelFailure) || error.detail.status !== 401) throw error;
      return send(url, authorize(init, await unlessAborted(source.insteadOf(signIn), signal)));
    }
  };
}

function authorize(init: RequestInit, { access, headers }: SignIn): RequestInit {
  const all = new Headers(init.headers);
  all.set('authorization', `Bearer ${access}`);
  for (const [name, value] of Object.entries(headers ?? {})) all.set(name, value);
  return { ...init, headers: Object.fromEntries(all) };
}

/** A renewal goes on for the others that wait for it. */
async function unlessAborted(work: Promise<SignIn>, signal?: AbortSignal | null): Promise<SignIn> {
  if (!signal) return work;
  const stop = aborted(signal).then(() => {
    throw signal.reason;
  });
  return Promise.race([work, stop]);
}
