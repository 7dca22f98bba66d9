/*
 * Runs the router against a bare event emitter with stubbed turn methods, so that events can be
 * sent by hand and the router's records read back through its public methods. The stub keeps its
 * own set of active ids, because the router lists a session as active only if both sides know it.
 */
import { EventEmitter } from 'node:events';
import type { CoworkRuntime } from '@main/cowork/runtime';
import { expect, test, vi } from 'vitest';
import { CoworkEngineRouter } from './engineRouter';

/** A runtime that does nothing by itself and lacks what it may lack. */
function createRouter() {
  // Starting adds an id and stopping removes it; events sent by hand leave the set alone.
  const active = new Set<string>();
  const runtime = Object.assign(new EventEmitter(), {
    startSession: vi.fn(async (id: string) => void active.add(id)),
    continueSession: vi.fn(async () => {
      throw new Error('no');
    }),
    stopSession: (id: string) => void active.delete(id),
    stopAllSessions: () => active.clear(),
    respondToPermission: vi.fn(),
    isSessionActive: (id: string) => active.has(id),
    getSessionConfirmationMode: () => undefined,
  });
  const openclawRuntime = runtime as unknown as CoworkRuntime;
  const router = new CoworkEngineRouter({ getCurrentEngine: () => 'openclaw', openclawRuntime });
  return { router, runtime };
}

test('knows who is at work, and forgets them with their end', async () => {
  const { router, runtime } = createRouter();
  await router.startSession('a', 'Hello');
  await router.startSession('b', 'Hello');
  // This records 'c' in the router, but the stub never started it, so the list below leaves it
  // out.
  runtime.emit('message', 'c', {});
  expect(router.getActiveSessionIds()).toEqual(['a', 'b']);
  // The stub still counts 'a' as active after this, so it disappears through the router's own map.
  runtime.emit('complete', 'a', 'run');
  expect(router.getActiveSessionIds()).toEqual(['b']);
  // The stub rejects without touching its set, so 'b' is gone because the router forgets it before
  // it rethrows.
  await expect(router.continueSession('b', 'Hello')).rejects.toThrow('no');
  expect(router.getActiveSessionIds()).toEqual([]);
});

test('says what the runtime cannot do', async () => {
  const { router } = createRouter();
  await expect(router.submitBtw('a', '?', 'r')).rejects.toThrow(
    'BTW side questions are not supported by engine: openclaw',
  );
  await expect(router.compactContext('a')).rejects.toThrow('Context compaction is not supported by engine: openclaw');
  expect(await Promise.all([router.getContextUsage('a'), router.getForkCompactionSummary('a')])).toEqual([null, null]);
  expect(await router.deleteSubagentSession('a', 'r')).toBe(false);
});

test('stops running turns when the engine changes, and only then', async () => {
  const { router, runtime } = createRouter();
  const errors: unknown[][] = [];
  router.on('error', (...args) => errors.push(args));
  await router.startSession('a', 'Hello');
  // Recorded but not active, so the switch below must not report an error for it.
  runtime.emit('message', 'idle', {});
  router.handleEngineConfigChanged('openclaw');
  expect(router.isSessionActive('a')).toBe(true);
  router.handleEngineConfigChanged('another' as 'openclaw');
  expect(errors).toEqual([['a', 'ENGINE_SWITCHED']]);
});

test('passes answers on that are not its own, and survives a listener that throws', () => {
  const { router, runtime } = createRouter();
  router.respondToPermission('unknown', { behavior: 'allow' });
  expect(runtime.respondToPermission).toHaveBeenCalledOnce();
  const heard = vi.fn();
  router.on('goalUpdate', () => {
    throw new Error('a window is gone');
  });
  router.on('sessionStopped', heard);
  runtime.emit('goalUpdate', 'a', null);
  // Node's emitter throws on 'error' without a listener. The router has none here, and the next
  // event must still arrive.
  runtime.emit('error', 'a', 'nobody listens');
  runtime.emit('sessionStopped', 'a');
  expect(heard).toHaveBeenCalledWith('a');
});
