/*
 * Keeps the messages of helper runs as rows of subagent_messages and reads them back in the order
 * of their sequence. Metadata is written as JSON text and comes back as that text, so a reader has
 * to parse it. Messages go away by run ids or through the parent session of their runs.
 */
import { createQueries, idList, type Queries, SELECT_ID_LIST } from '@main/storage';
import type { CoworkMessageType } from '@shared/cowork/enums';
import type Database from 'better-sqlite3';

export interface SubagentMessage {
  id: string;
  type: CoworkMessageType;
  content: string;
  metadata?: Record<string, unknown> | null;
  timestamp: number;
  /** Position in the run, starting with 1. */
  sequence: number;
}

export interface StoredSubagentMessage {
  id: string;
  runId: string;
  type: CoworkMessageType;
  content: string;
  /** As JSON text. */
  metadata: string | null;
  createdAt: number;
  sequence: number;
}

/** Stores the conversations of finished helpers. */
export class SubagentMessageStore {
  private readonly queries: Queries;

  constructor(db: Database.Database) {
    this.queries = createQueries(db);
  }

  /** Stores all messages or none. Existing ones stay as they are. */
  insertMessages(runId: string, messages: SubagentMessage[]): void {
    if (messages.length === 0) return;
    this.queries.inTransaction(() => {
      for (const { id, type, content, metadata, timestamp, sequence } of messages) {
        // A repeated id is skipped even if its sequence or content differs, while other failures
        // throw and undo the whole batch. An empty metadata object is truthy and is stored as
        // '{}'; null and undefined become NULL.
        this.queries.run(
          `INSERT INTO subagent_messages (id, run_id, type, content, metadata, created_at, sequence)
           VALUES (?, ?, ?, ?, ?, ?, ?) ON CONFLICT(id) DO NOTHING`,
          [id, runId, type, content, metadata ? JSON.stringify(metadata) : null, timestamp, sequence],
        );
      }
    });
  }

  getMessages(runId: string): StoredSubagentMessage[] {
    return this.queries.getAll(
      `SELECT id, run_id AS runId, type, content, metadata, created_at AS createdAt, sequence
       FROM subagent_messages WHERE run_id = ? ORDER BY sequence`,
      [runId],
    );
  }

  hasMessages(runId: string): boolean {
    return this.queries.getOne('SELECT 1 FROM subagent_messages WHERE run_id = ? LIMIT 1', [runId]) !== undefined;
  }

  deleteByRunIds(runIds: string[]): void {
    if (runIds.length === 0) return;
    this.queries.run(`DELETE FROM subagent_messages WHERE run_id IN ${SELECT_ID_LIST}`, [idList(runIds)]);
  }

  /**
   * Finds the messages through the rows in subagent_runs, so it must be called before the runs of
   * that session are deleted.
   */
  deleteByParentSession(parentSessionId: string): void {
    this.queries.run(
      'DELETE FROM subagent_messages WHERE run_id IN (SELECT id FROM subagent_runs WHERE parent_session_id = ?)',
      [parentSessionId],
    );
  }
}
