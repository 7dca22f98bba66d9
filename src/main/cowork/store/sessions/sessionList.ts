/*
 * Lists, searches and counts sessions, and collects the directories they worked in. Listing is a
 * search without a query, and searching and counting build their conditions in the same place, so
 * a page and its total cover the same sessions. Rows are turned into summaries with defaults for
 * missing values. The directory functions differ in whether they return the stored paths or the
 * projects these belong to.
 */
import path from 'node:path';
import { idList, SELECT_ID_LIST } from '@main/storage';
import { AgentId } from '@shared/agents/constants';
import { COWORK_SESSION_PAGE_SIZE } from '@shared/cowork/constants';
import { CoworkForkMode } from '@shared/cowork/enums';
import type { CoworkSessionSummary } from '@shared/cowork/records';
import type { StoreContext } from '../context';
import { parseGoalJson, SESSION_AGENT, type SessionRow, statusOf } from './sessions';

/**
 * Directory within a project that holds the workspaces of tasks. A session that ran in the
 * subdirectory "7" of it counts as one of the project itself.
 */
const TASK_WORKSPACE_CONTAINER_DIR = '.crubelai-tasks';

/**
 * A blank query matches every title, and without an agentId the sessions of all agents match.
 */
export interface SessionSearch {
  query: string;
  agentId?: string;
}

// Pinned sessions without a position come after the numbered ones, because a time is larger than any position.
const LIST_ORDER = `COALESCE(pinned, 0) DESC,
  CASE WHEN pinned = 1 THEN COALESCE(pin_order, updated_at, created_at) END,
  updated_at DESC`;

export function listSessions(
  store: StoreContext,
  limit = COWORK_SESSION_PAGE_SIZE,
  offset = 0,
  agentId?: string,
): CoworkSessionSummary[] {
  return searchSessions(store, { query: '', limit, offset, agentId });
}

export function countSessions(store: StoreContext, agentId?: string): number {
  return countSearchSessions(store, { query: '', agentId });
}

export function searchSessions(
  store: StoreContext,
  { limit = COWORK_SESSION_PAGE_SIZE, offset = 0, ...search }: SessionSearch & { limit?: number; offset?: number },
): CoworkSessionSummary[] {
  // Limit and offset were split off above, so only the parts that decide which sessions match get
  // here, as in countSearchSessions.
  const { where, values } = searchConditions(search);
  const rows = store.getAll<SessionRow>(
    `SELECT id, title, status, pinned, pin_order, agent_id, parent_session_id, forked_at, fork_mode, goal_json,
       created_at, updated_at
     FROM cowork_sessions ${where} ORDER BY ${LIST_ORDER} LIMIT ? OFFSET ?`,
    [...values, limit, offset],
  );
  return rows.map(row => toSummary(store, row));
}

export function countSearchSessions(store: StoreContext, search: SessionSearch): number {
  const { where, values } = searchConditions(search);
  return store.getOne<{ count: number }>(`SELECT COUNT(*) AS count FROM cowork_sessions ${where}`, values)!.count;
}

/** Returns the most recently used project directories, without duplicates. */
export function listRecentCwds(store: StoreContext, limit = 8): string[] {
  // Reads eight times as many rows as wanted, 64 for the default limit, because many sessions can
  // share a project and duplicates are removed only afterwards. The result can still be shorter
  // than the limit.
  const rows = store.getAll<{ cwd: string }>(
    "SELECT cwd FROM cowork_sessions WHERE TRIM(COALESCE(cwd, '')) != '' ORDER BY updated_at DESC LIMIT ?",
    [Math.max(limit, limit * 8)],
  );
  // A Set keeps the first of equal values in place, so each project stands where its latest
  // session was.
  return [...new Set(rows.map(row => toProjectDirectory(row.cwd)))].slice(0, limit);
}

export function listSessionCwds(store: StoreContext, sessionIds: string[]): string[] {
  if (sessionIds.length === 0) return [];
  // All ids are bound as one value, so the statement stays the same however many there are.
  return store
    .getAll<{ cwd: string }>(`SELECT DISTINCT cwd FROM cowork_sessions WHERE id IN ${SELECT_ID_LIST} AND cwd != ''`, [
      idList(sessionIds),
    ])
    .map(row => row.cwd);
}

/** Returns the working directories of the latest sessions. A limit of 0 returns all. */
export function listRecentSessionCwds(store: StoreContext, limit: number): string[] {
  // Grouping returns each directory once, placed by its most recent session. SQLite reads a LIMIT
  // of -1 as no limit, which is what 0 is turned into. Unlike listRecentCwds, this keeps the
  // workspaces of tasks as they are.
  return store
    .getAll<{ cwd: string }>(
      'SELECT cwd FROM cowork_sessions WHERE cwd IS NOT NULL GROUP BY cwd ORDER BY MAX(updated_at) DESC LIMIT ?',
      [limit || -1],
    )
    .map(row => row.cwd);
}

function searchConditions({ query, agentId }: SessionSearch): { where: string; values: string[] } {
  const title = query.trim();
  // Each condition is kept together with its value, so the placeholders and the values end up in
  // the same order whichever conditions apply.
  const conditions: [sql: string, value: string][] = [];
  if (title) conditions.push(["title LIKE ? ESCAPE '\\'", `%${escapeLikePattern(title)}%`]);
  if (agentId) conditions.push([`${SESSION_AGENT} = ?`, agentId]);
  return {
    where: conditions.length > 0 ? `WHERE ${conditions.map(([sql]) => sql).join(' AND ')}` : '',
    values: conditions.map(([, value]) => value),
  };
}

/**
 * Makes % and _ match literally: "50%" becomes "50\%". The backslash has to be escaped too,
 * because the ESCAPE clause of the query gives it a special meaning.
 */
function escapeLikePattern(text: string): string {
  return text.replace(/[\\%_]/g, '\\$&');
}

/**
 * The status comes from statusOf, which also gets the store, instead of being copied from the row.
 * A session without an agent is shown as one of the main agent.
 */
function toSummary(store: StoreContext, row: SessionRow): CoworkSessionSummary {
  return {
    id: row.id,
    title: row.title ?? '',
    status: statusOf(store, row),
    pinned: row.pinned === 1,
    pinOrder: row.pin_order,
    agentId: row.agent_id || AgentId.Main,
    parentSessionId: row.parent_session_id,
    forkedAt: row.forked_at,
    forkMode: row.fork_mode ?? CoworkForkMode.None,
    goal: parseGoalJson(row.goal_json),
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  };
}

/** Returns the project if the directory is a task's workspace inside it. */
function toProjectDirectory(cwd: string): string {
  const directory = path.resolve(cwd);
  const container = directory.lastIndexOf(path.sep + TASK_WORKSPACE_CONTAINER_DIR + path.sep);
  return container > 0 ? directory.slice(0, container) : directory;
}
