/*
 * Keeps one continuity capsule per session, as JSON beside columns that repeat some of its fields.
 * Writing fills both from the same object, and reading lets the columns win over the JSON. A fork
 * gets its capsule by reading that of the source and writing it under its own id, so the copy has
 * passed through the repairs made on reading.
 */
import { ContinuityCapsuleSource } from '@shared/cowork/enums';
import type { CoworkContinuityCapsule } from '@shared/cowork/records';
import type { StoreContext } from '../context';

interface CapsuleRow {
  session_id: string;
  revision: number;
  capsule_json: string;
  updated_at: number;
  last_source: ContinuityCapsuleSource;
  last_compacted_at: number | null;
}

export function getContinuityCapsule(store: StoreContext, sessionId: string): CoworkContinuityCapsule | null {
  const row = store.getOne<CapsuleRow>('SELECT * FROM cowork_session_capsules WHERE session_id = ?', [sessionId]);
  if (!row) return null;
  try {
    // The row's values are laid over the parsed JSON. The version becomes 1 whatever was stored,
    // and completedFacts becomes [] unless it is an array, so callers can rely on a list.
    const capsule = JSON.parse(row.capsule_json);
    return {
      ...capsule,
      sessionId: row.session_id,
      version: 1,
      revision: row.revision,
      updatedAt: row.updated_at,
      lastSource: row.last_source,
      completedFacts: Array.isArray(capsule.completedFacts) ? capsule.completedFacts : [],
      ...(row.last_compacted_at !== null && { lastCompactedAt: row.last_compacted_at }),
    };
  } catch (error) {
    console.warn(
      `[CoworkStore] corrupt continuity capsule detected for session ${sessionId}, ignoring capsule.`,
      error instanceof Error ? error.name : error,
    );
    // Counts as having no capsule, so a fork of this session can still be made and starts without
    // one.
    return null;
  }
}

/**
 * The row is filed under sessionId. The id inside the capsule goes only into the JSON, and reading
 * replaces it.
 */
export function upsertContinuityCapsule(
  store: StoreContext,
  sessionId: string,
  capsule: CoworkContinuityCapsule,
): void {
  store.run(
    `INSERT INTO cowork_session_capsules
       (session_id, version, revision, capsule_json, updated_at, last_source, last_compacted_at)
     VALUES (?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT(session_id) DO UPDATE SET
       version = excluded.version, revision = excluded.revision, capsule_json = excluded.capsule_json,
       updated_at = excluded.updated_at, last_source = excluded.last_source,
       last_compacted_at = excluded.last_compacted_at`,
    [
      sessionId,
      capsule.version,
      capsule.revision,
      JSON.stringify(capsule),
      capsule.updatedAt,
      capsule.lastSource,
      capsule.lastCompactedAt ?? null,
    ],
  );
}

/**
 * The content is kept, but the fork counts its revisions from 1 again.
 */
export function copyContinuityCapsuleToFork(store: StoreContext, sourceId: string, forkId: string, time: number): void {
  const capsule = getContinuityCapsule(store, sourceId);
  if (!capsule) return;
  upsertContinuityCapsule(store, forkId, {
    ...capsule,
    sessionId: forkId,
    revision: 1,
    updatedAt: time,
    lastSource: ContinuityCapsuleSource.Fork,
  });
}
