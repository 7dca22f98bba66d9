/*
 * Keeps the choice of how long an idle session lives, and turns it into the runtime's settings.
 * Saving and loading both pass through the same normalization, so neither a window nor an old
 * stored value can bring in an unknown period.
 */
import { isRecord } from '@shared/json';
import type { OpenClawSessionPolicy } from '@shared/openclawEngine/bridge';

export const OPENCLAW_SESSION_POLICY_STORE_KEY = 'openclaw_session_policy';

type KeepAlive = OpenClawSessionPolicy['keepAlive'];

/**
 * Also serves as the list of allowed values. The entries are days times 1440, so `7d` gives
 * 10,080.
 */
const IDLE_MINUTES: Record<KeepAlive, number> = { '1d': 1440, '7d': 10_080, '30d': 43_200, '365d': 525_600 };
const DEFAULT_KEEP_ALIVE: KeepAlive = '30d';

interface KeyValueStore {
  get(key: string): unknown;
  set(key: string, value: unknown): void;
}

/**
 * Accepts any value and builds a new object, so extra fields are dropped: `{ keepAlive: '1d',
 * extra: 1 }` becomes `{ keepAlive: '1d' }`.
 */
export function normalizeOpenClawSessionPolicyConfig(value: unknown): OpenClawSessionPolicy {
  const keepAlive = isRecord(value) ? value.keepAlive : undefined;
  // `Object.hasOwn` keeps out inherited names such as `toString`, for which the later lookup would
  // give a function instead of minutes.
  const known = typeof keepAlive === 'string' && Object.hasOwn(IDLE_MINUTES, keepAlive);
  return { keepAlive: known ? (keepAlive as KeepAlive) : DEFAULT_KEEP_ALIVE };
}

/** The `session` section of `openclaw.json`. */
export function buildOpenClawSessionConfig(policy: OpenClawSessionPolicy = { keepAlive: DEFAULT_KEEP_ALIVE }) {
  return {
    dmScope: 'per-account-channel-peer',
    reset: { mode: 'idle', idleMinutes: IDLE_MINUTES[policy.keepAlive] },
    maintenance: { pruneAfter: '365d', maxEntries: 1_000_000, rotateBytes: '1gb' },
  };
}

export const loadOpenClawSessionPolicyConfig = (store: Pick<KeyValueStore, 'get'>) =>
  normalizeOpenClawSessionPolicyConfig(store.get(OPENCLAW_SESSION_POLICY_STORE_KEY));

/**
 * Returns the normalized policy, so the caller can show what was stored instead of what was asked
 * for.
 */
export function saveOpenClawSessionPolicyConfig(store: KeyValueStore, value: unknown): OpenClawSessionPolicy {
  const policy = normalizeOpenClawSessionPolicyConfig(value);
  store.set(OPENCLAW_SESSION_POLICY_STORE_KEY, policy);
  return policy;
}
