/*
 * Keeps facts about the user in user_memories and records in user_memory_sources where they came
 * from. A new text passes through normalization and a search for the same fact, then either
 * becomes a new row or is merged into the one found. Deletion only sets a status, so queries have
 * to leave deleted rows out themselves. When a conversation goes away, its sources must be made
 * inactive first; only then can markOrphanImplicitMemoriesStale find the memories that lost their
 * last source.
 */
import { randomUUID } from 'node:crypto';
import { memoryFingerprint } from '@main/storage';
import type { CoworkUserMemory, CoworkUserMemoryStats } from '@shared/cowork/records';
import { collapseWhitespace } from '@shared/cowork/text';
import type { StoreContext } from '../context';
import { shouldAutoDeleteMemoryText } from './screening';
import {
  choosePreferredMemoryText,
  MEMORY_NEAR_DUPLICATE_MIN_SCORE,
  normalizeMemorySemanticKey,
  normalizeMemoryText,
  scoreMemorySimilarity,
} from './similarity';

/**
 * Limits both a listing and the number of candidates that findSameMemory compares, so near
 * duplicates are sought among the 200 most recently updated memories.
 */
const MAX_LISTED = 200;
const DEFAULT_CONFIDENCE = 0.75;

interface MemoryRow {
  id: string;
  text: string | null;
  fingerprint: string;
  /**
   * Typed as unknown because the stored value may not be a number; toMemory and the merge check it
   * before use.
   */
  confidence: unknown;
  is_explicit: number;
  status: string;
  created_at: number;
  updated_at: number;
  last_used_at: number | null;
}

export interface MemorySource {
  sessionId?: string;
  messageId?: string;
  role?: string;
}

export interface MemoryInput {
  text: string;
  confidence?: number;
  isExplicit?: boolean;
  source?: MemorySource;
}

export interface MemoryQuery {
  query?: string;
  status?: 'all' | CoworkUserMemory['status'];
  includeDeleted?: boolean;
  limit?: number;
  offset?: number;
}

/**
 * A field that is left out keeps its stored value.
 */
type MemoryUpdate = { id: string } & Partial<Pick<CoworkUserMemory, 'text' | 'confidence' | 'status' | 'isExplicit'>>;

/** Stores a fact, or updates an existing one with the same meaning. */
export function createOrReviveUserMemory(store: StoreContext, input: MemoryInput) {
  // A blank text throws here, before anything is read or written.
  const text = requireText(input.text);
  // The default replaces a missing or unusable value but not 0, which is a valid confidence.
  const confidence = clampShare(input.confidence) ?? DEFAULT_CONFIDENCE;
  const now = Date.now();

  const known = findSameMemory(store, text);
  if (!known) {
    const id = randomUUID();
    store.run(
      `INSERT INTO user_memories
         (id, text, fingerprint, confidence, is_explicit, status, created_at, updated_at, last_used_at)
       VALUES (?, ?, ?, ?, ?, 'created', ?, ?, NULL)`,
      [id, text, memoryFingerprint(text), confidence, input.isExplicit ? 1 : 0, now, now],
    );
    addMemorySource(store, id, input.source);
    return { memory: reload(store, id, 'Failed to load created memory'), created: true, updated: false };
  }

  const merged = choosePreferredMemoryText(known.text ?? '', text);
  // Merging never weakens a memory: a stored confidence of 0.9 survives an incoming 0.75, and
  // explicit stays explicit. A stale memory returns to 'created'. The fingerprint must come from
  // the merged wording, or a later exact lookup of that wording would miss the row.
  store.run(
    `UPDATE user_memories
     SET text = ?, fingerprint = ?, confidence = ?, is_explicit = ?, status = 'created', updated_at = ? WHERE id = ?`,
    [
      merged,
      memoryFingerprint(merged),
      Math.max(typeof known.confidence === 'number' ? known.confidence : 0, confidence),
      known.is_explicit === 1 || input.isExplicit ? 1 : 0,
      now,
      known.id,
    ],
  );
  // Adds a source instead of replacing the old one, so an inferred memory found in two
  // conversations outlives the deletion of one.
  addMemorySource(store, known.id, input.source);
  return { memory: reload(store, known.id, 'Failed to reload updated memory'), created: false, updated: true };
}

export function listUserMemories(store: StoreContext, options: MemoryQuery = {}): CoworkUserMemory[] {
  const status = options.status ?? 'all';
  const query = collapseWhitespace(options.query ?? '').toLowerCase();
  const conditions: string[] = [];
  const values: unknown[] = [];
  // A given status takes precedence over includeDeleted: asking for 'deleted' returns deleted rows
  // without that flag. The flag matters for 'all' alone.
  if (status !== 'all') {
    conditions.push('status = ?');
    values.push(status);
  } else if (!options.includeDeleted) conditions.push("status != 'deleted'");
  if (query) {
    conditions.push('LOWER(text) LIKE ?');
    values.push(`%${query}%`);
  }
  const where = conditions.length > 0 ? `WHERE ${conditions.join(' AND ')}` : '';
  // Fractions are rounded down and the result is kept from 1 to 200, so 0 becomes 1 and 1,000
  // becomes 200.
  const limit = Math.min(MAX_LISTED, Math.max(1, Math.floor(options.limit ?? MAX_LISTED)));
  const offset = Math.max(0, Math.floor(options.offset ?? 0));
  // The rowid settles the order of memories written in the same millisecond, so the later insert
  // comes first.
  return store
    .getAll<MemoryRow>(`SELECT * FROM user_memories ${where} ORDER BY updated_at DESC, rowid DESC LIMIT ? OFFSET ?`, [
      ...values,
      limit,
      offset,
    ])
    .map(toMemory);
}

export function updateUserMemory(store: StoreContext, { id, ...updates }: MemoryUpdate): CoworkUserMemory | null {
  const row = findMemory(store, id);
  if (!row) return null;
  // The text is checked even if another field changes, so a row whose stored text is blank can't
  // be updated without a new text.
  const text = requireText(updates.text ?? row.text ?? '');
  // An unusable confidence or an unknown status falls back to the stored value instead of failing.
  store.run(
    `UPDATE user_memories
     SET text = ?, fingerprint = ?, confidence = ?, status = ?, is_explicit = ?, updated_at = ? WHERE id = ?`,
    [
      text,
      memoryFingerprint(text),
      clampShare(updates.confidence) ?? row.confidence,
      isStatus(updates.status) ? updates.status : row.status,
      Number(updates.isExplicit ?? row.is_explicit),
      Date.now(),
      id,
    ],
  );
  const updated = findMemory(store, id);
  return updated ? toMemory(updated) : null;
}

/**
 * Keeps the row and its text. The result tells whether the id exists, so deleting a memory twice
 * gives true both times.
 */
export function deleteUserMemory(store: StoreContext, id: string): boolean {
  const changed = store.run("UPDATE user_memories SET status = 'deleted', updated_at = ? WHERE id = ?", [
    Date.now(),
    id,
  ]);
  store.run('UPDATE user_memory_sources SET is_active = 0 WHERE memory_id = ?', [id]);
  return changed > 0;
}

export function getUserMemoryStats(store: StoreContext): CoworkUserMemoryStats {
  const stats = { total: 0, created: 0, stale: 0, deleted: 0, explicit: 0, implicit: 0 };
  const groups = store.getAll<{ status: string; is_explicit: number; count: number }>(
    'SELECT status, is_explicit, COUNT(*) AS count FROM user_memories GROUP BY status, is_explicit',
  );
  // Each group adds to the total and to either explicit or implicit, so those two sum to the
  // total. A row with an unknown status is missing from the three status counters.
  for (const { status, is_explicit, count } of groups) {
    stats.total += count;
    stats[is_explicit === 1 ? 'explicit' : 'implicit'] += count;
    if (isStatus(status)) stats[status] += count;
  }
  return stats;
}

/** Deletes active memories that are not facts about the user. Returns their number. */
export function autoDeleteNonPersonalMemories(store: StoreContext): number {
  // The rows hold id and text alone, despite their type; other fields would be undefined here.
  const unfit = store
    .getAll<MemoryRow>("SELECT id, text FROM user_memories WHERE status = 'created'")
    .filter(({ text }) => shouldAutoDeleteMemoryText(text ?? ''));
  // One transaction covers all deletions, so a failure halfway leaves no partial cleanup.
  if (unfit.length > 0) store.inTransaction(() => unfit.map(({ id }) => deleteUserMemory(store, id)));
  return unfit.length;
}

/** Inferred memories become stale when all conversations they came from are deleted. */
export function markOrphanImplicitMemoriesStale(store: StoreContext): void {
  // NOT EXISTS is also true for a memory without any source row. Explicit memories are left out,
  // as the user's own statement doesn't depend on a conversation.
  store.run(
    `UPDATE user_memories SET status = 'stale', updated_at = ?
     WHERE is_explicit = 0 AND status = 'created' AND NOT EXISTS (
       SELECT 1 FROM user_memory_sources WHERE memory_id = user_memories.id AND is_active = 1)`,
    [Date.now()],
  );
}

/**
 * Changes the sources alone; the memories keep their status until the orphan check runs.
 */
export function markMemorySourcesInactiveBySession(store: StoreContext, sessionId: string): void {
  store.run('UPDATE user_memory_sources SET is_active = 0 WHERE session_id = ?', [sessionId]);
}

/**
 * Without a source it still writes an active row, with the role 'system' and no session. A NULL
 * session_id equals no session, so deleting conversations never deactivates that row, and the
 * memory doesn't become stale through them.
 */
function addMemorySource(store: StoreContext, memoryId: string, source: MemorySource = {}): void {
  store.run(
    `INSERT INTO user_memory_sources (id, memory_id, session_id, message_id, role, is_active, created_at)
     VALUES (?, ?, ?, ?, ?, 1, ?)`,
    [randomUUID(), memoryId, source.sessionId || null, source.messageId || null, source.role || 'system', Date.now()],
  );
}

/** Returns the memory with the same words, or the most similar one if it is similar enough. */
function findSameMemory(store: StoreContext, text: string): MemoryRow | undefined {
  const exact = store.getOne<MemoryRow>(
    "SELECT * FROM user_memories WHERE fingerprint = ? AND status != 'deleted' ORDER BY updated_at DESC LIMIT 1",
    [memoryFingerprint(text)],
  );
  const key = normalizeMemorySemanticKey(text);
  // A text that consists of nothing but a subject has an empty key. It can't be scored and is
  // therefore stored as new unless its fingerprint matches.
  if (exact || !key) return exact;

  let best: { row: MemoryRow; score: number } | undefined;
  const candidates = store.getAll<MemoryRow>(
    `SELECT * FROM user_memories WHERE status != 'deleted' ORDER BY updated_at DESC, rowid DESC LIMIT ${MAX_LISTED}`,
  );
  for (const row of candidates) {
    const score = scoreMemorySimilarity(normalizeMemorySemanticKey(row.text ?? ''), key);
    // The strict comparison keeps the first of equal scores, which is the most recently updated
    // row.
    if (score >= MEMORY_NEAR_DUPLICATE_MIN_SCORE && score > (best?.score ?? 0)) best = { row, score };
  }
  return best?.row;
}

function findMemory(store: StoreContext, id: string): MemoryRow | undefined {
  return store.getOne<MemoryRow>('SELECT * FROM user_memories WHERE id = ?', [id]);
}

function reload(store: StoreContext, id: string, failure: string): CoworkUserMemory {
  const row = findMemory(store, id);
  if (!row) throw new Error(failure);
  return toMemory(row);
}

/**
 * Repairs unexpected column values instead of failing: a confidence that is no number reads as
 * 0.7, an unknown status as 'created' and a missing text as an empty one.
 */
function toMemory(row: MemoryRow): CoworkUserMemory {
  return {
    id: row.id,
    text: row.text ?? '',
    confidence: typeof row.confidence === 'number' ? row.confidence : 0.7,
    isExplicit: row.is_explicit === 1,
    status: isStatus(row.status) ? row.status : 'created',
    createdAt: Number(row.created_at),
    updatedAt: Number(row.updated_at),
    lastUsedAt: row.last_used_at === null ? null : Number(row.last_used_at),
  };
}

function requireText(value: string): string {
  const text = normalizeMemoryText(value);
  if (!text) throw new Error('Memory text is required');
  return text;
}

/**
 * Returns undefined for NaN, infinity and values of other types, so that callers can supply their
 * own fallback with ??. Numbers outside the range are moved to its nearer end.
 */
function clampShare(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : undefined;
}

function isStatus(value: unknown): value is CoworkUserMemory['status'] {
  return value === 'created' || value === 'stale' || value === 'deleted';
}
