/*
 * Creates, reads, updates, pins and deletes the rows of `cowork_sessions`, together with what
 * belongs to them in other tables. The functions share a `StoreContext`, which gives access to the
 * database and also holds `unstoredStatuses` in memory. `updateSession` puts a status there when
 * it could not be written, and `statusOf` prefers it to the row until a later write succeeds.
 * Deletion runs in a transaction, after which memories without a source are marked.
 * `settleInterruptedSessions` goes by the stored status alone, so it has to run before new work
 * sets a session to running.
 */
import { randomUUID } from 'node:crypto';
import { idList, SELECT_ID_LIST } from '@main/storage';
import { AgentId } from '@shared/agents/constants';
import { COWORK_MESSAGE_PAGE_SIZE, DEFAULT_CODING_OPTIMIZATION_ENABLED } from '@shared/cowork/constants';
import { CoworkForkMode, CoworkSessionStatus } from '@shared/cowork/enums';
import { normalizeCoworkGoal } from '@shared/cowork/goal';
import type { CoworkGoal, CoworkSession, CoworkSessionForkMetadata } from '@shared/cowork/records';
import { parseJson } from '@shared/json';
import type { StoreContext } from '../context';
import { markMemorySourcesInactiveBySession, markOrphanImplicitMemoriesStale } from '../memories/userMemories';
import { countSessionMessages, getLatestSessionMessages } from '../messages/messages';

/**
 * A row as the database holds it: flags are numbers, the skill list and the goal are JSON text,
 * and many columns may be null. `getSession` puts in the defaults.
 */
export interface SessionRow {
  id: string;
  title: string | null;
  claude_session_id: string | null;
  status: CoworkSessionStatus | null;
  pinned: number | null;
  pin_order: number | null;
  cwd: string | null;
  system_prompt: string | null;
  model_override: string | null;
  coding_optimized: number | null;
  execution_mode: string | null;
  active_skill_ids: string | null;
  agent_id: string | null;
  goal_json: string | null;
  parent_session_id: string | null;
  forked_from_message_id: string | null;
  forked_at: number | null;
  fork_mode: CoworkForkMode | null;
  fork_workspace_path: string | null;
  fork_git_branch: string | null;
  fork_git_base_ref: string | null;
  created_at: number;
  updated_at: number;
}

/**
 * What `updateSession` may write. A field that is missing or undefined stays as it is, whereas
 * null is stored, for instance to remove the goal. The pin is not included, because its position
 * has to be worked out by `setSessionPinned`.
 */
export type SessionUpdates = Partial<
  Pick<
    CoworkSession,
    | 'title'
    | 'claudeSessionId'
    | 'status'
    | 'cwd'
    | 'systemPrompt'
    | 'modelOverride'
    | 'codingOptimized'
    | 'executionMode'
    | 'goal'
    | 'updatedAt'
  >
>;

/** The agent of a session as an SQL expression. */
export const SESSION_AGENT = `COALESCE(NULLIF(TRIM(agent_id), ''), '${AgentId.Main}')`;

/**
 * Has to equal what `getSession` makes of a row whose fork columns were not written, since
 * `createSession` leaves them out of its INSERT.
 */
const NO_FORK: CoworkSessionForkMetadata = {
  parentSessionId: null,
  forkedFromMessageId: null,
  forkedAt: null,
  forkMode: CoworkForkMode.None,
  forkWorkspacePath: null,
  forkGitBranch: null,
  forkGitBaseRef: null,
};

/**
 * Stores an idle, unpinned session and returns it from the arguments instead of reading it back. A
 * field added to the row must therefore be added to the returned object as well, or the two will
 * differ.
 */
export function createSession(
  store: StoreContext,
  title: string,
  cwd: string,
  systemPrompt = '',
  executionMode = 'local',
  activeSkillIds: string[] = [],
  agentId: string = AgentId.Main,
  modelOverride = '',
  codingOptimized = DEFAULT_CODING_OPTIMIZATION_ENABLED,
): CoworkSession {
  const id = randomUUID();
  // Taken once, so that the row and the returned session carry the same time and a new session
  // starts with equal creation and update times.
  const now = Date.now();
  store.run(
    `INSERT INTO cowork_sessions (id, title, claude_session_id, status, pinned, pin_order, cwd, system_prompt,
       model_override, coding_optimized, execution_mode, active_skill_ids, agent_id, created_at, updated_at)
     VALUES (?, ?, NULL, 'idle', 0, NULL, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    [
      id,
      title,
      cwd,
      systemPrompt,
      modelOverride,
      codingOptimized ? 1 : 0,
      executionMode,
      JSON.stringify(activeSkillIds),
      agentId,
      now,
      now,
    ],
  );
  return {
    id,
    title,
    claudeSessionId: null,
    status: CoworkSessionStatus.Idle,
    pinned: false,
    pinOrder: null,
    cwd,
    systemPrompt,
    modelOverride,
    codingOptimized,
    executionMode,
    activeSkillIds,
    agentId,
    messages: [],
    messagesOffset: 0,
    totalMessages: 0,
    ...NO_FORK,
    goal: null,
    createdAt: now,
    updatedAt: now,
  };
}

/** Returns the session with its latest messages. With a limit of 0 they are only counted. */
export function getSession(
  store: StoreContext,
  id: string,
  messageLimit = COWORK_MESSAGE_PAGE_SIZE,
): CoworkSession | null {
  const row = store.getOne<SessionRow>('SELECT * FROM cowork_sessions WHERE id = ?', [id]);
  if (!row) return null;
  const totalMessages = countSessionMessages(store, id);
  // `messagesOffset` is the number of older messages that were not loaded: with 130 messages and a
  // limit of 50 it is 80, with 30 messages it is 0. A null in `coding_optimized` counts as on, but
  // a null in `pinned` as not pinned.
  return {
    id: row.id,
    title: row.title ?? '',
    claudeSessionId: row.claude_session_id,
    status: statusOf(store, row),
    pinned: row.pinned === 1,
    pinOrder: row.pin_order,
    cwd: row.cwd ?? '',
    systemPrompt: row.system_prompt ?? '',
    modelOverride: row.model_override || '',
    codingOptimized: row.coding_optimized !== 0,
    executionMode: row.execution_mode || 'local',
    activeSkillIds: parseSkillIds(row),
    agentId: row.agent_id || AgentId.Main,
    messages: messageLimit > 0 ? getLatestSessionMessages(store, id, messageLimit) : [],
    messagesOffset: Math.max(0, totalMessages - messageLimit),
    totalMessages,
    parentSessionId: row.parent_session_id,
    forkedFromMessageId: row.forked_from_message_id,
    forkedAt: row.forked_at,
    forkMode: row.fork_mode ?? CoworkForkMode.None,
    forkWorkspacePath: row.fork_workspace_path,
    forkGitBranch: row.fork_git_branch,
    forkGitBaseRef: row.fork_git_base_ref,
    goal: parseGoalJson(row.goal_json),
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  };
}

/**
 * Updates the given fields. The session list is sorted by the last update, so that time only changes with the status or
 * with `touchUpdatedAt`: streaming reports the same status all the time.
 */
export function updateSession(
  store: StoreContext,
  id: string,
  updates: SessionUpdates,
  options: { touchUpdatedAt?: boolean } = {},
): void {
  // The stored status must be compared before the write, as afterwards it would equal the new one.
  // If the caller gives the option, true or false, the query is skipped.
  const touch = options.touchUpdatedAt ?? changesStatus(store, id, updates.status);
  // Undefined leaves a column alone. The names end up in the SQL text, so they come from this
  // fixed object and not from the keys of `updates`. A given `updatedAt` goes before the current
  // time, whatever `touch` says.
  const columns: Record<string, unknown> = {
    title: updates.title,
    claude_session_id: updates.claudeSessionId,
    status: updates.status,
    cwd: updates.cwd,
    system_prompt: updates.systemPrompt,
    model_override: updates.modelOverride,
    coding_optimized: updates.codingOptimized === undefined ? undefined : Number(updates.codingOptimized),
    execution_mode: updates.executionMode,
    goal_json: updates.goal === undefined ? undefined : serializeGoal(updates.goal),
    updated_at: updates.updatedAt ?? (touch ? Date.now() : undefined),
  };
  // For `{ title: 'a', goal: null }` the statement gets `title = ?, goal_json = ?` and the values
  // 'a', null and the id. Names and values come from the same list, which keeps them in the same
  // order.
  const given = Object.entries(columns).filter(([, value]) => value !== undefined);
  // Without a column the statement would have an empty SET, which is a syntax error.
  if (given.length === 0) return;
  const { status } = updates;
  try {
    store.run(`UPDATE cowork_sessions SET ${given.map(([name]) => `${name} = ?`).join(', ')} WHERE id = ?`, [
      ...given.map(([, value]) => value),
      id,
    ]);
  } catch (error) {
    // The run has ended even if the database can't record it. Without this note the session would
    // go on reading as running. A failed change to running is not noted, so the earlier status
    // remains. The caller gets the error in both cases.
    if (status && status !== CoworkSessionStatus.Running) store.unstoredStatuses.set(id, status);
    throw error;
  }
  // The row is up to date again. A note left behind would hide it in `statusOf`.
  if (status) store.unstoredStatuses.delete(id);
}

export const statusOf = ({ unstoredStatuses }: StoreContext, { id, status }: SessionRow): CoworkSessionStatus =>
  unstoredStatuses.get(id) ?? status ?? CoworkSessionStatus.Idle;

/** Pins a session behind the other pinned ones of its agent and returns its position. */
export function setSessionPinned(store: StoreContext, id: string, pinned: boolean): number | null {
  // The position is cleared too. Those of the other sessions stay, so gaps may remain.
  if (!pinned) {
    store.run('UPDATE cowork_sessions SET pinned = 0, pin_order = NULL WHERE id = ?', [id]);
    return null;
  }
  const session = store.getOne<{ agent: string }>(
    `SELECT ${SESSION_AGENT} AS agent FROM cowork_sessions WHERE id = ?`,
    [id],
  );
  if (!session) return null;
  // Without pinned sessions MAX gives NULL, and the result is 1. With 1 and 3 taken it is 4. A
  // session that is already pinned counts itself, so pinning it again moves it to the end. An
  // aggregate without GROUP BY returns a row even if nothing matches, hence the `!`.
  const { next } = store.getOne<{ next: number }>(
    `SELECT COALESCE(MAX(pin_order), 0) + 1 AS next FROM cowork_sessions WHERE pinned = 1 AND ${SESSION_AGENT} = ?`,
    [session.agent],
  )!;
  store.run('UPDATE cowork_sessions SET pinned = 1, pin_order = ? WHERE id = ?', [next, id]);
  return next;
}

export function deleteSession(store: StoreContext, id: string): void {
  deleteSessions(store, [id]);
}

export function deleteSessions(store: StoreContext, ids: string[]): void {
  if (!ids.some(Boolean)) return;
  store.inTransaction(() => deleteSessionRows(store, ids));
  // Reached only when the deletion has been committed. If that throws, the memories keep their
  // status.
  markOrphanImplicitMemoriesStale(store);
}

/** Has to run in a transaction. The caller then marks memories that have lost their last source. */
export function deleteSessionRows(store: StoreContext, ids: string[]): void {
  // The set spares repeated work when an id is given twice, and empty ids are passed over.
  for (const id of new Set(ids)) if (id) markMemorySourcesInactiveBySession(store, id);
  // All ids travel in a single bound parameter, so the statements stay the same for one session or
  // many.
  const list = [idList(ids)];
  store.run(`DELETE FROM cowork_session_capsules WHERE session_id IN ${SELECT_ID_LIST}`, list);
  store.run(`DELETE FROM cowork_messages WHERE session_id IN ${SELECT_ID_LIST}`, list);
  store.run(`DELETE FROM cowork_sessions WHERE id IN ${SELECT_ID_LIST}`, list);
}

export function getSessionIdByClaudeSessionId(store: StoreContext, sessionKey: string): string | null {
  const row = store.getOne<{ id: string }>('SELECT id FROM cowork_sessions WHERE claude_session_id = ?', [sessionKey]);
  return row?.id ?? null;
}

/** Cleans up after a restart: running sessions become idle, streaming messages final, and compactions failed. */
export function settleInterruptedSessions(store: StoreContext): void {
  // Both arguments become part of the SQL, so they must be constants from this code. The CASE
  // makes sure that `->>` only sees valid JSON, because SQLite doesn't promise to evaluate the
  // terms of an AND from left to right. For damaged or missing metadata it yields NULL, and the
  // message is left alone.
  const settle = (isOpen: string, change: string) =>
    store.run(
      `UPDATE cowork_messages SET metadata = json_set(metadata, ${change})
       WHERE session_id IN (SELECT id FROM cowork_sessions WHERE status = 'running')
         AND CASE WHEN json_valid(metadata) THEN ${isOpen} END`,
    );
  store.inTransaction(() => {
    // `->>` turns a JSON true into 1 and false into 0, so the value serves as the condition.
    // `json('false')` stores a real boolean, where a plain 'false' would become a string.
    settle("metadata ->> '$.isStreaming'", "'$.isStreaming', json('false'), '$.isFinal', json('true')");
    settle(
      "metadata ->> '$.kind' = 'context_compaction' AND metadata ->> '$.status' = 'running'",
      "'$.status', 'failed'",
    );
    // Has to come last, because both message updates find their sessions by the status 'running'.
    // The update time is not touched, so the list keeps its order.
    store.run("UPDATE cowork_sessions SET status = 'idle' WHERE status = 'running'");
  });
}

export function parseGoalJson(text: string | null): CoworkGoal | null {
  return text ? normalizeCoworkGoal(parseJson(text)) : null;
}

/**
 * No goal is stored as NULL, not as the JSON text 'null'.
 */
function serializeGoal(goal: CoworkGoal | null): string | null {
  return goal ? JSON.stringify(goal) : null;
}

/**
 * Compares with the row and ignores `unstoredStatuses`. An unknown id counts as changed, but the
 * update that follows then matches no row.
 */
function changesStatus(store: StoreContext, id: string, status: CoworkSessionStatus | undefined): boolean {
  if (status === undefined) return false;
  return store.getOne<{ status: string }>('SELECT status FROM cowork_sessions WHERE id = ?', [id])?.status !== status;
}

/**
 * A damaged list is logged with its session and read as empty, so that the session still opens.
 * Valid JSON that is not an array also gives an empty list, without a message.
 */
function parseSkillIds({ id, active_skill_ids: text }: SessionRow): string[] {
  if (!text) return [];
  try {
    const ids = JSON.parse(text);
    return Array.isArray(ids) ? ids : [];
  } catch (error) {
    console.error('[CoworkStore] Failed to parse active_skill_ids for session', id, error);
    return [];
  }
}
