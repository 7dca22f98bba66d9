/*
 * Tests ServerModelCatalogue with a real ServerModels store, while the account service and the
 * runtime's configuration are mocks. Tests steer it through shared variables that the mocks read
 * at each call: the answer, the access token, the session number and the model ids already
 * written. They check which models are kept and when the configuration is synced.
 */
import { ServerModels } from '@main/providers';
import { AuthSessionChangeReason } from '@shared/accounts/session';
import { beforeEach, expect, test, vi } from 'vitest';
import { ServerModelCatalogue } from './catalogue';

const fast = { modelId: 'fast', modelName: 'Fast', contextWindow: 100, description: 'Quick' };
let answer: () => Response | Promise<Response>;
let accessToken: string | null;
let sessionNumber: number;
/**
 * The model ids that the runtime's configuration is said to contain.
 */
let written: string[];
let models: ServerModels;
let catalogue: ServerModelCatalogue;
const fetchWithAuth = vi.fn();
const syncOpenClawConfig = vi.fn();

const list = (...data: unknown[]) => Response.json({ code: 0, data });

beforeEach(() => {
  for (const method of ['log', 'debug', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
  answer = () => list(fast);
  accessToken = 'token';
  sessionNumber = 1;
  written = [];
  models = new ServerModels();
  // The wrapper looks up answer at each call, so a test can replace it after this setup.
  fetchWithAuth.mockReset().mockImplementation(() => answer());
  syncOpenClawConfig.mockReset().mockResolvedValue({ success: true, changed: true });
  catalogue = new ServerModelCatalogue({
    accounts: {
      getAccessToken: () => accessToken,
      fetchWithAuth,
      appendKeyfromQuery: url => `${url}?from=here`,
      getServerBaseUrl: () => 'https://account.example',
      getSessionNumber: () => sessionNumber,
    },
    models,
    clientVersion: '1.2',
    // With nothing written, a single loaded model is enough to count as missing.
    openClawConfigHasServerModels: ids => ids.every(id => written.includes(id)),
    syncOpenClawConfig,
  });
});

const load = () => catalogue.loadAvailableServerModels({ reason: 'test' });

test('tells the runtime of the models when they change or it lacks them', async () => {
  expect(await load()).toMatchObject([fast]);
  const [url, { headers }] = fetchWithAuth.mock.calls[0]!;
  expect(url).toBe('https://account.example/api/models/available?from=here');
  expect(headers).toMatchObject({ 'X-Vorlo-Code-Client-Version': '1.2' });
  // The load does not wait for the sync to finish, but it starts it before returning, so the call
  // is already recorded.
  expect(syncOpenClawConfig).toHaveBeenCalledExactlyOnceWith({ reason: 'test', restartGatewayIfRunning: false });
  // The same list comes again and changes nothing, but the configuration still lacks "fast", which
  // causes the second sync.
  await load();
  expect(syncOpenClawConfig).toHaveBeenCalledTimes(2);
  // Now the configuration has the model and the list is unchanged, so no reason for a sync is
  // left.
  written = ['fast'];
  await load();
  expect(syncOpenClawConfig).toHaveBeenCalledTimes(2);

  catalogue.clear(AuthSessionChangeReason.UserLogout);
  expect(models.getAllServerModelMetadata()).toEqual([]);
  expect(syncOpenClawConfig.mock.lastCall).toMatchObject([{ reason: 'auth-logout-server-models-cleared' }]);
});

test('passes over what is no model, and lets a known profile count more than the service', async () => {
  const kimi = { modelId: 'k3', runtimeProfile: 'moonshot-kimi-k3', supportsVideo: false, maxTokens: null };
  // Four entries to pass over: a context window given as text, a numeric id, null and a bare
  // string.
  const broken = [{ ...fast, contextWindow: '100' }, { modelId: 5 }, null, 'fast'];
  answer = () => list(...broken, kimi, { modelId: 'odd', runtimeProfile: 'unknown' });
  // The known profile turns false into true for video and null into 8192 for the tokens. An
  // unknown profile is dropped, but its model stays.
  expect(await load()).toMatchObject([
    { modelId: 'k3', supportsVideo: true, maxTokens: 8192 },
    { modelId: 'odd', runtimeProfile: undefined },
  ]);
  expect(console.warn).toHaveBeenCalledWith(expect.stringContaining('4 model(s)'));
});

test.each([
  ['an error', () => new Response('', { status: 500 }), 'Server model request failed with HTTP 500.'],
  ['a refusal', () => Response.json({ code: 7, message: 'No' }), 'No'],
  ['no list', () => Response.json({ code: 0, data: {} }), 'Server model response is invalid.'],
  ['a web page', () => new Response('<html>'), /JSON/],
  [
    'the list of an earlier sign-in',
    () => {
      // Raising the number while the request runs imitates a new sign-in, so this list must be
      // refused.
      sessionNumber += 1;
      return list({ modelId: 'of somebody else' });
    },
    /earlier sign-in/,
  ],
])('keeps the last good models after %s', async (_, bad, error) => {
  // A good load first, so that there is something to keep when the bad answer comes.
  await load();
  answer = bad;
  await expect(load()).rejects.toThrow(error);
  expect(models.getAllServerModelMetadata()).toMatchObject([fast]);
});

test('knows the models before the first configuration, but waits only for an account, and not for long', async () => {
  const limit = new AbortController();
  // With this signal in place of the timer, the test decides when the time is up.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(limit.signal);
  accessToken = null;
  await catalogue.runStartupCacheWarmup();
  expect(fetchWithAuth).not.toHaveBeenCalled();
  accessToken = 'token';
  // This request never settles, so only the limit can end the warmup.
  answer = () => new Promise(() => {});
  const waiting = catalogue.runStartupCacheWarmup();
  limit.abort(new Error('late'));
  // Resolves although the limit was reached, since the warmup does not pass its failures on.
  await waiting;
  expect(models.getAllServerModelMetadata()).toEqual([]);
  answer = () => list(fast);
  await catalogue.runStartupCacheWarmup();
  expect(models.getAllServerModelMetadata()).toMatchObject([fast]);
  // The warmup only fills the model store; writing the configuration is left to its caller.
  expect(syncOpenClawConfig).not.toHaveBeenCalled();
});

test('runs share one refresh, which fails with the configuration', async () => {
  // Both calls are made before either load can finish, so the second gets the promise of the
  // first.
  const [first, second] = [0, 1].map(() => catalogue.refreshServerModelsForRunPreflight());
  await Promise.all([first, second]);
  expect(fetchWithAuth).toHaveBeenCalledOnce();
  // No error text is given, so the fallback message is expected. This call also shows that the
  // finished refresh is not reused.
  syncOpenClawConfig.mockResolvedValue({ success: false, changed: false });
  await expect(catalogue.refreshServerModelsForRunPreflight()).rejects.toThrow(
    'Failed to sync server model configuration.',
  );
});
