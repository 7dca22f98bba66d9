/*
 * Finds out how full a session's context window is, and how large the window is. Usage comes from
 * the session's row in the gateway's list, looked up by key. Window sizes found on the way are
 * kept in `turns.contextWindows`, where `resolveContextTokens` looks first, before it tries a
 * wider list and then the runtime's model files. Lookups that are still open are shared, and while
 * the gateway is degraded no request is sent, so callers must expect null or undefined.
 */
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { CoworkContextUsageStatus } from '@shared/cowork/enums';
import type { CoworkContextUsage } from '@shared/cowork/records';
import { isRecord, parseJson, recordOf } from '@shared/json';
import { syncGoalFromSessionRow } from './goals/goal';
import { getSessionKeysForSession } from './sessions/sessionKeys';
import { emit, memoryOf, type Turns } from './turns';

const CONTEXT_USAGE_LIST_LIMIT = 50;
const CONTEXT_USAGE_LIST_TIMEOUT_MS = 8_000;
const CONTEXT_USAGE_TARGETED_TIMEOUT_MS = 3_000;
const RECENT_MINUTES = 60;
const WARNING_PERCENT = 70;
const DANGER_PERCENT = 90;

type Row = Record<string, unknown>;

interface ListOptions {
  limit?: number;
  activeMinutes?: number;
  search?: string;
  timeoutMs?: number;
}

/** The known context windows, and the `sessions.list` requests that are still open. */
export interface ContextWindows {
  bySessionKey: Map<string, number>;
  /**
   * Holds the promise and not the map, so that callers who come during the first read wait for
   * that same read.
   */
  byModel?: Promise<Map<string, number>>;
  listsInFlight: Map<string, Promise<Row[]>>;
}

export const createContextWindows = (): ContextWindows => ({ bySessionKey: new Map(), listsInFlight: new Map() });

/** Returns how full the model's context window is, or null if the runtime does not know the session. */
export function getContextUsage(turns: Turns, sessionId: string): Promise<CoworkContextUsage | null> {
  const memory = memoryOf(turns, sessionId);
  if (memory.contextUsageInFlight) return memory.contextUsageInFlight;
  const mine = resolveContextUsage(turns, sessionId).finally(() => {
    // Clears the entry only if it is still this lookup, so a newer one would not be removed.
    if (memory.contextUsageInFlight === mine) memory.contextUsageInFlight = undefined;
  });
  memory.contextUsageInFlight = mine;
  return mine;
}

/** Sends the usage to the windows, which show how much a compaction has freed. */
export function refreshAndEmitContextUsage(turns: Turns, sessionId: string): void {
  getContextUsage(turns, sessionId).then(
    usage => usage && emit(turns.events, 'contextUsageUpdate', sessionId, usage),
    error => console.warn('[OpenClawRuntime] context usage refresh after compaction failed:', error),
  );
}

async function resolveContextUsage(turns: Turns, sessionId: string): Promise<CoworkContextUsage | null> {
  const startedAt = Date.now();
  try {
    // The keys are tried one after another until one has a row. A request that fails ends the
    // search, as the catch stands outside the loop.
    for (const key of getSessionKeysForSession(turns, sessionId)) {
      const timeoutMs = CONTEXT_USAGE_TARGETED_TIMEOUT_MS;
      const rows = await listGatewaySessionsForUsage(turns, { search: key, limit: 5, timeoutMs });
      // The search can also return rows whose key merely contains the searched one, so the key
      // must be equal.
      const row = rows.find(candidate => candidate.key === key);
      if (!row) continue;
      console.debug(
        `[OpenClawRuntime] context usage was resolved by targeted lookup for session ${sessionId} in ${Date.now() - startedAt}ms.`,
      );
      return buildContextUsageFromSessionRow(turns, sessionId, row);
    }
  } catch (error) {
    console.warn(`[OpenClawRuntime] context usage lookup failed for session ${sessionId}; returning no usage.`, error);
  }
  return null;
}

function buildContextUsageFromSessionRow(turns: Turns, sessionId: string, row: Row): CoworkContextUsage {
  // A lookup of the usage thus also brings the session's goal up to date, from the same row.
  syncGoalFromSessionRow(turns, sessionId, row);
  // The first field that holds a number wins, even if it is 0.
  const usedTokens = firstNumber(row.totalTokens, row.tokenCount, row.tokens, row.inputTokens);
  const contextTokens = firstNumber(row.contextTokens, row.contextWindow);
  const percent = contextPercent(usedTokens, contextTokens);
  const sessionKey = textOr(row.key);
  if (sessionKey !== undefined && contextTokens !== undefined) {
    // Saves `resolveContextTokens` a request for this session later.
    turns.contextWindows.bySessionKey.set(sessionKey, contextTokens);
  }
  const checkpoint = recordOf(row.latestCompactionCheckpoint);
  return withoutAbsent({
    sessionId,
    sessionKey,
    usedTokens,
    contextTokens,
    percent,
    compactionCount: firstNumber(row.compactionCheckpointCount),
    status: resolveContextUsageStatus(percent),
    latestCompactionCheckpointId: textOr(checkpoint.checkpointId),
    latestCompactionReason: textOr(checkpoint.reason),
    latestCompactionCreatedAt: firstNumber(checkpoint.createdAt),
    model: textOr(row.model),
    updatedAt: Date.now(),
  });
}

/** Returns a whole number of at most 100. */
export function contextPercent(usedTokens?: number, contextTokens?: number): number | undefined {
  // A window of 0 or less would give no sensible share, so the percentage is unknown. With 0
  // tokens used it is 0, not unknown.
  if (usedTokens === undefined || !contextTokens || contextTokens < 0) return undefined;
  return Math.min(100, Math.round((usedTokens / contextTokens) * 100));
}

function resolveContextUsageStatus(percent?: number): CoworkContextUsageStatus {
  if (percent === undefined) return CoworkContextUsageStatus.Unknown;
  // The percentage is already rounded here: 89.5 has become 90 and counts as danger, 69.5 has
  // become 70 and counts as a warning.
  if (percent >= DANGER_PERCENT) return CoworkContextUsageStatus.Danger;
  return percent >= WARNING_PERCENT ? CoworkContextUsageStatus.Warning : CoworkContextUsageStatus.Normal;
}

/** Returns the context window of the session's model, and asks the gateway if it is not known yet. */
export async function resolveContextTokens(
  turns: Turns,
  sessionKey: string,
  model: string,
): Promise<number | undefined> {
  const { bySessionKey } = turns.contextWindows;
  // With `||`, a stored window of 0 counts as unknown too, and the next source is tried. Each
  // source is asked only if the one before gave nothing.
  return (
    bySessionKey.get(sessionKey) ||
    (await refreshSessionContextTokens(turns, sessionKey)) ||
    (await getContextWindowForModel(turns, model))
  );
}

async function refreshSessionContextTokens(turns: Turns, sessionKey: string): Promise<number | undefined> {
  const { bySessionKey } = turns.contextWindows;
  try {
    // Keeps the windows of all listed sessions, not just the one asked for, so that one list can
    // serve later calls for the others.
    for (const { key, contextTokens } of await listGatewaySessionsForUsage(turns, { activeMinutes: RECENT_MINUTES })) {
      if (typeof key === 'string' && typeof contextTokens === 'number') bySessionKey.set(key, contextTokens);
    }
  } catch {
    // The caller uses the window from the model's configuration instead.
  }
  return bySessionKey.get(sessionKey);
}

async function getContextWindowForModel(turns: Turns, model: string): Promise<number | undefined> {
  // Read once and then kept, so later changes to the model files are not seen by this instance.
  turns.contextWindows.byModel ??= readModelWindows(turns.engine.getStateDir());
  const windows = await turns.contextWindows.byModel;
  // The full name is tried first, then the part after the first slash: "x/y/z" is looked up again
  // as "y/z".
  return windows.get(model) ?? (model.includes('/') ? windows.get(model.slice(model.indexOf('/') + 1)) : undefined);
}

/** Reads the context windows from the runtime's model files. Missing and damaged files are skipped. */
async function readModelWindows(stateDir: string): Promise<Map<string, number>> {
  // Ids share one map across files and providers, so an entry read later replaces an earlier one
  // with the same id.
  const windows = new Map<string, number>();
  for (const agentId of ['main', 'a']) {
    const file = path.join(stateDir, 'agents', agentId, 'agent', 'models.json');
    const content = parseJson(await readFile(file, 'utf8').catch(() => ''));
    const providers = isRecord(content) && isRecord(content.providers) ? Object.values(content.providers) : [];
    for (const provider of providers) {
      const models = isRecord(provider) && Array.isArray(provider.models) ? provider.models : [];
      for (const entry of models.filter(isRecord)) {
        if (typeof entry.id === 'string' && typeof entry.contextWindow === 'number') {
          windows.set(entry.id, entry.contextWindow);
        }
      }
    }
  }
  return windows;
}

/** Returns rows of `sessions.list`, or none if the gateway cannot be asked. Equal requests share one call. */
async function listGatewaySessionsForUsage(turns: Turns, options: ListOptions): Promise<Row[]> {
  const client = turns.link.getGatewayClient();
  if (!client) return [];
  // No rows here means "not asked". The caller cannot tell it from a gateway that does not know
  // the session.
  if (turns.rpcHealth.isDegraded) {
    console.debug('[OpenClawRuntime] skipped context usage session lookup because gateway session RPCs are degraded.');
    return [];
  }
  const {
    limit = CONTEXT_USAGE_LIST_LIMIT,
    activeMinutes,
    search,
    timeoutMs = CONTEXT_USAGE_LIST_TIMEOUT_MS,
  } = options;
  // Absent, zero and blank filters are left out of the request instead of being sent empty.
  const params = { limit, ...(activeMinutes && { activeMinutes }), ...(search?.trim() && { search: search.trim() }) };
  const { listsInFlight } = turns.contextWindows;
  // The timeout is part of the key, so a caller with a short one never waits on a request with a
  // longer one.
  const listKey = JSON.stringify([params, timeoutMs]);
  const running = listsInFlight.get(listKey);
  if (running) return running;
  const mine = client
    .request<{ sessions?: unknown }>('sessions.list', params, { timeoutMs })
    .then(
      answer => {
        turns.rpcHealth.reset();
        return Array.isArray(answer?.sessions) ? answer.sessions.filter(isRecord) : [];
      },
      error => {
        // The failure is recorded and then passed on, so every caller that shares the request gets
        // the error and handles it itself.
        turns.rpcHealth.failed('sessions.list', error);
        throw error;
      },
    )
    .finally(() => {
      // Runs only after the request has settled, and so after the entry has been set below.
      // Finished answers are not kept: the next equal request asks again.
      if (listsInFlight.get(listKey) === mine) listsInFlight.delete(listKey);
    });
  listsInFlight.set(listKey, mine);
  return mine;
}

const firstNumber = (...values: unknown[]) => values.find(value => typeof value === 'number') as number | undefined;
const textOr = (value: unknown) => (typeof value === 'string' ? value : undefined);

/**
 * Removes only undefined fields; 0, null and empty strings stay.
 */
const withoutAbsent = <Fields extends object>(fields: Fields) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Fields;
