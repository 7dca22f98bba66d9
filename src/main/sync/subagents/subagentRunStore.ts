/*
 * Reads and writes the rows of subagent_runs, which link a helper's run to its parent session, its
 * session key and, if it has one, its own cowork session. A row is inserted once and then changed
 * by small updates to its status, keys and persisted mark. The lists and single reads share one
 * set of columns, so their rows have the same shape.
 */
import { createQueries, type Queries } from '@main/storage';
import { AgentId } from '@shared/agents/constants';
import type { SubagentRun, SubagentRunOfAgent, SubagentRunStatus } from '@shared/cowork/subagents';
import type Database from 'better-sqlite3';

/**
 * The queries using this must name the table r. The aliases turn column names into the property
 * names of SubagentRun.
 */
const FIELDS = `r.id, r.parent_session_id AS parentSessionId, r.session_key AS sessionKey,
  r.child_cowork_session_id AS childCoworkSessionId, r.agent_id AS agentId, r.task, r.label, r.status,
  r.created_at AS createdAt, r.ended_at AS endedAt`;

/**
 * A missing or blank agent id counts as the main agent, and spaces around an id are ignored: '
 * scout ' matches 'scout'. The parameter itself is not trimmed.
 */
const BELONGS_TO_AGENT = `COALESCE(NULLIF(TRIM(r.agent_id), ''), '${AgentId.Main}') = ?`;

/** Stores the runs of helpers. */
export class SubagentRunStore {
  private readonly queries: Queries;

  constructor(db: Database.Database) {
    this.queries = createQueries(db);
  }

  /** Replaces an existing run. */
  insertSubagentRun(run: SubagentRun): void {
    // REPLACE removes the old row first, so columns not named here, such as messages_persisted,
    // fall back to their defaults.
    this.queries.run(
      `INSERT OR REPLACE INTO subagent_runs (id, parent_session_id, session_key, child_cowork_session_id, agent_id, task,
         label, status, created_at, ended_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      [
        run.id,
        run.parentSessionId,
        run.sessionKey ?? null,
        run.childCoworkSessionId ?? null,
        run.agentId ?? null,
        run.task ?? null,
        run.label ?? null,
        run.status,
        run.createdAt,
        run.endedAt ?? null,
      ],
    );
  }

  updateSubagentRunStatus(id: string, status: SubagentRunStatus, endedAt?: number): void {
    // Without an end time the stored one stays: after 'done' at 9, a change to 'error' without a
    // time still leaves 9.
    this.queries.run('UPDATE subagent_runs SET status = ?, ended_at = COALESCE(?, ended_at) WHERE id = ?', [
      status,
      endedAt ?? null,
      id,
    ]);
  }

  /** Called when a finished helper gets another task. */
  reopenSubagentRun(id: string): void {
    // The persisted mark is taken back because the conversation is about to grow beyond what was
    // stored.
    this.queries.run(
      "UPDATE subagent_runs SET status = 'running', ended_at = NULL, messages_persisted = 0 WHERE id = ?",
      [id],
    );
  }

  getSubagentRunBySessionKey(sessionKey: string): SubagentRun | undefined {
    // Should several runs have the same key, the one created last is returned.
    return this.queries.getOne(
      `SELECT ${FIELDS} FROM subagent_runs r WHERE r.session_key = ? ORDER BY r.created_at DESC LIMIT 1`,
      [sessionKey],
    );
  }

  updateSubagentRunSessionKey(id: string, sessionKey: string): void {
    this.queries.run('UPDATE subagent_runs SET session_key = ? WHERE id = ?', [sessionKey, id]);
  }

  updateSubagentRunChildSession(id: string, childSessionId: string): void {
    this.queries.run('UPDATE subagent_runs SET child_cowork_session_id = ? WHERE id = ?', [childSessionId, id]);
  }

  clearChildSessionReference(childSessionId: string): void {
    this.queries.run('UPDATE subagent_runs SET child_cowork_session_id = NULL WHERE child_cowork_session_id = ?', [
      childSessionId,
    ]);
  }

  /** Returns the runs of a session in order of their start. */
  listSubagentRuns(parentSessionId: string): SubagentRun[] {
    return this.queries.getAll(
      `SELECT ${FIELDS} FROM subagent_runs r WHERE r.parent_session_id = ? ORDER BY r.created_at, r.rowid`,
      [parentSessionId],
    );
  }

  /** Returns a page of an agent's runs, latest first. */
  listSubagentRunsByAgent(agentId: string, limit: number, offset: number): SubagentRunOfAgent[] {
    // The left join keeps runs whose parent session is gone, with null for the parent's fields.
    // The rowid settles equal times, so that pages neither repeat nor skip such runs.
    return this.queries.getAll(
      `SELECT ${FIELDS}, s.agent_id AS parentAgentId, s.title AS parentTitle, s.updated_at AS parentUpdatedAt
       FROM subagent_runs r LEFT JOIN cowork_sessions s ON s.id = r.parent_session_id
       WHERE ${BELONGS_TO_AGENT} ORDER BY r.created_at DESC, r.rowid DESC LIMIT ? OFFSET ?`,
      [agentId, limit, offset],
    );
  }

  countSubagentRunsByAgent(agentId: string): number {
    // Uses the same condition as listSubagentRunsByAgent, so the count fits its pages. COUNT gives
    // a row even when nothing matches, hence the assertion.
    return this.queries.getOne<{ count: number }>(
      `SELECT COUNT(*) AS count FROM subagent_runs r WHERE ${BELONGS_TO_AGENT}`,
      [agentId],
    )!.count;
  }

  getSubagentRun(id: string): SubagentRun | undefined {
    return this.queries.getOne(`SELECT ${FIELDS} FROM subagent_runs r WHERE r.id = ?`, [id]);
  }

  getRunStatus(id: string): SubagentRunStatus | undefined {
    return this.getSubagentRun(id)?.status;
  }

  markMessagesPersisted(id: string): void {
    this.queries.run('UPDATE subagent_runs SET messages_persisted = 1 WHERE id = ?', [id]);
  }

  isMessagesPersisted(id: string): boolean {
    return (
      this.queries.getOne('SELECT 1 FROM subagent_runs WHERE id = ? AND messages_persisted = 1', [id]) !== undefined
    );
  }

  /**
   * Messages have to be deleted before this, because SubagentMessageStore.deleteByParentSession
   * looks them up through these rows.
   */
  deleteSubagentRunsByParent(parentSessionId: string): void {
    this.queries.run('DELETE FROM subagent_runs WHERE parent_session_id = ?', [parentSessionId]);
  }

  deleteSubagentRun(id: string): void {
    this.queries.run('DELETE FROM subagent_runs WHERE id = ?', [id]);
  }
}
