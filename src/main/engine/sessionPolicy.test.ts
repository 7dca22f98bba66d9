/*
 * Saves a value, loads it again and builds the session section from it, so each row covers the
 * whole way from input to idle minutes.
 */
import { expect, test } from 'vitest';
import {
  buildOpenClawSessionConfig,
  loadOpenClawSessionPolicyConfig,
  saveOpenClawSessionPolicyConfig,
} from './sessionPolicy';

// `toString` is inherited by ordinary objects, so a lookup that ignored ownership would accept it.
// Like `90d`, it must fall back to `30d`.
test.each([
  [{ keepAlive: '1d', extra: 1 }, '1d', 1440],
  [{ keepAlive: '365d' }, '365d', 525_600],
  [{ keepAlive: '90d' }, '30d', 43_200],
  [{ keepAlive: 'toString' }, '30d', 43_200],
  [undefined, '30d', 43_200],
])('%j is kept as %s', (value, keepAlive, idleMinutes) => {
  const stored = new Map<string, unknown>();
  const store = { get: (key: string) => stored.get(key), set: (key: string, next: unknown) => stored.set(key, next) };
  expect(saveOpenClawSessionPolicyConfig(store, value)).toEqual({ keepAlive });
  const policy = loadOpenClawSessionPolicyConfig(store);
  expect(policy).toEqual({ keepAlive });
  expect(buildOpenClawSessionConfig(policy).reset).toEqual({ mode: 'idle', idleMinutes });
});
