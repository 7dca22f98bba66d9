/*
 * Asks the runtime to compact a session, logs the outcome, and finds the summary that a forked
 * conversation can start from. A manual compaction refreshes the continuity capsule before the
 * request and, if it succeeded, once more afterwards with the time. The diagnostic and the fork
 * lookup both read checkpoints through lookupLatestCompactionCheckpoint, which lists them and
 * fetches a single one in full when its summary is missing. Both treat a failed lookup as a
 * warning, whereas a failed compaction request reaches the caller.
 */
import type { PayloadOf } from '@shared/bridge/define';
import type { cowork } from '@shared/cowork/bridge';
import { ContextCompactionMode, ContinuityCapsuleSource } from '@shared/cowork/enums';
import type { CoworkForkCompactionSummary } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import { isRecord, recordOf } from '@shared/json';
import type { CompactionCheckpoint, GatewayClientLike } from '@shared/runtime';
import { getContextUsage } from './contextUsage';
import { FORK_COMPACTION_SUMMARY_MAX_CHARS } from './prompt/contextBridge';
import { getSessionKeysForSession } from './sessions/sessionKeys';
import type { Turns } from './turns';

/**
 * Compacting gets two minutes, while each checkpoint lookup gets three seconds, since callers can
 * go on without its answer.
 */
const COMPACTION_TIMEOUT_MS = 120_000;
const LOOKUP_TIMEOUT_MS = 3_000;

/**
 * Any field may be absent, because readCheckpoint drops what it can't use.
 */
type Checkpoint = Partial<CompactionCheckpoint>;

/** Shortens a conversation at the user's request. The conversation on screen stays as it is. */
export async function compactContext(
  turns: Turns,
  sessionId: string,
): Promise<PayloadOf<typeof cowork.compactContext>> {
  const client = turns.link.requireGatewayClient();
  const [key] = getSessionKeysForSession(turns, sessionId);
  if (!key) throw new Error(`Session ${sessionId} has no OpenClaw session key.`);
  // Must come before the request, while the session is still uncompacted. It also means that a
  // capsule has been refreshed even if the request then fails or times out.
  turns.continuity.refreshContinuityCapsule(sessionId, ContinuityCapsuleSource.PreCompaction);
  const answer = await client.request<{ compacted?: unknown; reason?: unknown } | null>(
    'sessions.compact',
    { key },
    { timeoutMs: COMPACTION_TIMEOUT_MS },
  );
  // Only a literal true counts, so a null answer or a value such as 'yes' is reported as not
  // compacted.
  const compacted = answer?.compacted === true;
  const reason = hasText(answer?.reason) ? answer.reason : undefined;
  // Read after the compaction, so that the caller gets the new usage and not the old one.
  const usage = (await getContextUsage(turns, sessionId)) ?? undefined;
  // The session may have been deleted meanwhile.
  if (compacted && turns.store.getSession(sessionId, 0)) {
    // The time tells this compaction from earlier ones. The context test shows the effect: a
    // refresh with a new time brings the full bridge back after a brief one.
    const compactedAt = Date.now();
    turns.continuity.refreshContinuityCapsule(sessionId, ContinuityCapsuleSource.PostCompaction, { compactedAt });
  }
  // Not awaited, so the user doesn't wait for up to two lookups. The function catches its own
  // errors, which keeps a failure from becoming an unhandled rejection.
  void logContextCompactionDiagnostic(turns, sessionId, { mode: ContextCompactionMode.Manual, compacted, reason });
  return { compacted, ...(reason && { reason }), usage };
}

interface Compaction {
  mode: ContextCompactionMode;
  compacted: boolean;
  reason?: string;
}

/** Logs what a compaction has freed, but never its summary. */
export async function logContextCompactionDiagnostic(
  turns: Turns,
  sessionId: string,
  { mode, compacted, reason }: Compaction,
): Promise<void> {
  try {
    const client = turns.link.getGatewayClient();
    const [key] = getSessionKeysForSession(turns, sessionId);
    // A successful compaction is logged only together with its checkpoint, which needs both client
    // and key. This check is also what justifies the two non-null assertions below. An
    // unsuccessful compaction has no checkpoint to look up and is logged without one.
    if (compacted && (!client || !key)) return;
    const checkpoint = (compacted && (await lookupLatestCompactionCheckpoint(client!, key!))) || {};
    // The defaults apply only to undefined. That works because readCheckpoint leaves unusable
    // fields out instead of setting them to null.
    const { checkpointId = 'none', createdAt, tokensBefore, tokensAfter, summary = '' } = checkpoint;
    const [madeAt, before, after] = [createdAt, tokensBefore, tokensAfter].map(value => value ?? 'unknown');
    const chars = summary.trim().length;
    console.log(
      `[OpenClawRuntime] recorded safe context compaction diagnostic for session ${sessionId}: mode ${mode}, compacted ${compacted}, reason ${reason ?? checkpoint.reason ?? 'none'}, checkpoint ${checkpointId}, created at ${madeAt}, summary length ${chars} characters, has summary ${chars > 0}, tokens ${before} to ${after}.`,
    );
  } catch (error) {
    console.warn(
      `[OpenClawRuntime] context compaction diagnostic lookup failed for session ${sessionId}; continuing without checkpoint metadata.`,
      error,
    );
  }
}

/** Returns the runtime's summary of what came before a point in time, for an agent that starts from there. */
export async function getForkCompactionSummary(
  turns: Turns,
  sessionId: string,
  beforeCreatedAt?: number,
): Promise<CoworkForkCompactionSummary | null> {
  const client = turns.link.getGatewayClient();
  if (!client) {
    console.debug('[OpenClawRuntime] skipped the fork compaction lookup because there is no gateway client.');
    return null;
  }
  try {
    // The keys are tried in order and the first one with a non-blank summary wins. The loop lies
    // inside the try block, so an error for one key ends the search and the result is null.
    for (const sessionKey of getSessionKeysForSession(turns, sessionId)) {
      const options = { beforeCreatedAt, preferSummary: true };
      const checkpoint = await lookupLatestCompactionCheckpoint(client, sessionKey, options);
      const summary = checkpoint?.summary?.trim();
      if (!checkpoint || !summary) continue;
      const { summary: _, ...facts } = checkpoint;
      // The mark is set only if text was really lost. A summary of exactly the maximum length is
      // passed on whole and unmarked.
      const isLong = summary.length > FORK_COMPACTION_SUMMARY_MAX_CHARS;
      return {
        ...facts,
        summary: summary.slice(0, FORK_COMPACTION_SUMMARY_MAX_CHARS),
        sessionKey,
        ...(isLong && { truncated: true }),
      };
    }
  } catch (error) {
    console.warn(
      `[OpenClawRuntime] fork compaction lookup failed for session ${sessionId}; continuing without a summary.`,
      error,
    );
  }
  return null;
}

interface LookupOptions {
  beforeCreatedAt?: number;
  /** An older checkpoint with a summary counts more than a newer one without. */
  preferSummary?: boolean;
}

/**
 * Returns the newest checkpoint up to and including the given time, or null if there is none. An
 * omitted or undefined beforeCreatedAt means no time limit.
 */
async function lookupLatestCompactionCheckpoint(
  client: GatewayClientLike,
  key: string,
  { beforeCreatedAt = Number.POSITIVE_INFINITY, preferSummary = false }: LookupOptions = {},
): Promise<Checkpoint | null> {
  const timeout = { timeoutMs: LOOKUP_TIMEOUT_MS };
  const answer = await client.request<unknown>('sessions.compaction.list', { key }, timeout);
  // The answer may be a bare array or a record that holds one under checkpoints. Anything else
  // counts as an empty list.
  const listed = isRecord(answer) ? answer.checkpoints : answer;
  // Entries without id, summary and time are dropped first. With a limit of 100, checkpoints from
  // 90 and 100 stay, while one from 110 and one without a time go, since an undated one can't be
  // shown to be early enough. Without a limit, undated ones stay and sort as time 0, behind the
  // dated ones.
  const checkpoints = (Array.isArray(listed) ? listed : [])
    .map(readCheckpoint)
    .filter(({ checkpointId, summary, createdAt }) => checkpointId || summary || createdAt !== undefined)
    .filter(
      ({ createdAt }) => beforeCreatedAt === Number.POSITIVE_INFINITY || (createdAt ?? Infinity) <= beforeCreatedAt,
    )
    .sort((a, b) => (b.createdAt ?? 0) - (a.createdAt ?? 0));
  // The list is sorted newest first, so find() gives the newest checkpoint with a summary. If none
  // has one, the newest of all is taken.
  const latest = (preferSummary && checkpoints.find(({ summary }) => hasText(summary))) || checkpoints[0];
  // A second request is made only when the summary is missing and there is an id to ask for.
  if (!latest || hasText(latest.summary) || !latest.checkpointId) return latest ?? null;
  const { checkpointId } = latest;
  const whole = await client.request<unknown>('sessions.compaction.get', { key, checkpointId }, timeout);
  // The full record wins field by field. Fields it lacks are absent from the parsed object, so
  // they don't erase what the list already gave.
  return { ...latest, ...readCheckpoint(whole) };
}

/** Fields of another kind are left out. */
function readCheckpoint(value: unknown): Checkpoint {
  const record = recordOf(value);
  // Empty strings are left out like values of the wrong type, so an empty summary can't replace a
  // real one when two checkpoints are merged.
  const of = (type: 'string' | 'number', ...names: (keyof CompactionCheckpoint)[]) =>
    names.filter(name => typeof record[name] === type && record[name] !== '').map(name => [name, record[name]]);
  return Object.fromEntries([
    ...of('string', 'checkpointId', 'summary', 'reason'),
    ...of('number', 'createdAt', 'tokensBefore', 'tokensAfter'),
  ]);
}
