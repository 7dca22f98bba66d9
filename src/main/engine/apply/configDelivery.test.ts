/*
 * Checks how a configuration reaches the gateway and what happens if it does not. A fake client
 * answers from lists of hashes and errors, so that each case can play a conflict or a refusal.
 * Fake timers move the clock through the ten minutes between two fallback restarts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ConfigDelivery, type OpenClawConfigDeliveryInput } from './configDelivery';

let delivery: ConfigDelivery;
const scheduleDeferredRestart = vi.fn();

beforeEach(() => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  vi.useFakeTimers();
  scheduleDeferredRestart.mockReset();
  // A new object for each test, because it remembers the time of its last fallback restart.
  delivery = new ConfigDelivery();
});
afterEach(() => {
  vi.useRealTimers();
});

/** Answers `config.get` with the given hashes in turn; `config.set` fails with the given errors in turn. */
function gateway(hashes: unknown[], errors: (string | null)[]) {
  // Each `config.get` takes the next hash and each `config.set` the next error. Null, or a list
  // that has run out, means that the set succeeds.
  return vi.fn(async (method: string, _params?: Record<string, unknown>) => {
    if (method === 'config.get') return { hash: hashes.shift() } as any;
    const error = errors.shift();
    if (error) throw new Error(error);
  });
}

const deliver = (input: Partial<OpenClawConfigDeliveryInput>) =>
  delivery.deliverOpenClawConfigToGateway({
    reason: 'test',
    gatewayPhase: 'running',
    readConfigFile: () => '{}',
    ensureRpcClient: async () => null,
    scheduleDeferredRestart,
    ...input,
  });

// The columns are name, hashes, errors, mode and detail. A conflict uses up a second hash, since
// the retry asks for it anew. Any other error is not retried, and its text of 500 characters is
// cut to 200.
test.each([
  ['is taken in', ['h'], [null], 'rpc', 'config.set acked'],
  ['meets another writer once', ['h', 'i'], ['Base hash is stale', null], 'rpc', 'config.set acked after hash retry'],
  [
    'meets another writer twice',
    ['h', 'i'],
    ['base hash', 'base hash'],
    'fallback',
    'config.set retry failed: base hash',
  ],
  ['is refused', ['h'], ['x'.repeat(500)], 'fallback', `config.set failed: ${'x'.repeat(200)}`],
])('a configuration that %s', async (_, hashes, errors, mode, detail) => {
  const request = gateway(hashes, errors);
  expect(await deliver({ ensureRpcClient: async () => ({ request }) })).toMatchObject({
    mode,
    detail,
    restartScheduled: mode === 'fallback',
  });
  // Call 0 is `config.get`, so call 1 is the first `config.set`. It carries the hash "h" also in
  // the cases that retry with "i" later.
  expect(request.mock.calls[1]).toEqual(['config.set', { raw: '{}', baseHash: 'h' }, { timeoutMs: 15_000 }]);
});

test('a gateway without a hash is sent none', async () => {
  // The blank is trimmed to nothing, and then `baseHash` is left out altogether instead of being
  // sent empty.
  const request = gateway([' '], [null]);
  await deliver({ ensureRpcClient: async () => ({ request }) });
  expect(request.mock.calls[1]![1]).toEqual({ raw: '{}' });
});

test('a gateway that is not running reads the file later', async () => {
  expect((await deliver({ gatewayPhase: 'ready' })).mode).toBe('skipped');
  expect(scheduleDeferredRestart).not.toHaveBeenCalled();
});

test('a lasting fault restarts the gateway once in ten minutes', async () => {
  // The default input has no client, which is enough for a fallback.
  expect(await deliver({})).toMatchObject({ mode: 'fallback', detail: 'gateway client unavailable' });
  vi.advanceTimersByTime(9 * 60_000);
  const limited = await deliver({ readConfigFile: () => ' \n' });
  // Nine minutes are 540 seconds, which is less than the limit of 600.
  expect(limited.detail).toBe('config file is empty; restart rate-limited (540s since last)');
  // Now exactly 600 seconds have passed since the first restart, which is enough. The limited
  // attempt in between did not start the interval again.
  vi.advanceTimersByTime(60_000);
  expect((await deliver({})).restartScheduled).toBe(true);
  expect(scheduleDeferredRestart.mock.calls).toEqual([
    ['config-delivery-fallback:test'],
    ['config-delivery-fallback:test'],
  ]);
});
