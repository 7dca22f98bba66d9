import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { errorText } from '@shared/errorText';
import { isRecord, parseJson } from '@shared/json';
import type { DreamingMemoryEntry } from '@shared/memory/dreaming';
import { blockDisplayText } from '@shared/memory/segments';
import { log } from '../../log';
import { PRIVATE_DIR, replaceFile } from '../../sessions/files';

/** Statistics about the notes. Stored beside the index, but kept when it is rebuilt. */
export interface DreamRecord {
  lastSweepAt?: number;
  /** How many searches found each note, and when. */
  recalls: Record<string, { count: number; at: string }>;
  /** How many sweeps considered each note. */
  weighed: Record<string, number>;
  /** Notes that are already in the lasting memory. They are not considered again. */
  settled: string[];
  promoted: DreamingMemoryEntry[];
}

const recordFile = (stateDir: string, agentId: string) => join(stateDir, 'memory', `${agentId}.dreams.json`);

export function readDreamRecord(stateDir: string, agentId: string): DreamRecord {
  let stored: unknown;
  try {
    stored = parseJson(readFileSync(recordFile(stateDir, agentId), 'utf8'));
  } catch {
    // There is no record yet.
  }
  return { recalls: {}, weighed: {}, settled: [], promoted: [], ...(isRecord(stored) && stored) };
}

export function writeDreamRecord(stateDir: string, agentId: string, record: DreamRecord): void {
  const file = recordFile(stateDir, agentId);
  mkdirSync(dirname(file), { recursive: true, mode: PRIVATE_DIR });
  replaceFile(file, JSON.stringify(record));
}

/** Returns the same key for the same words, regardless of formatting. */
export function keyOf(text: string): string {
  const words = text
    .toLowerCase()
    .replace(/[\s\p{P}]+/gu, ' ')
    .trim();
  return createHash('sha256').update(words).digest('hex').slice(0, 16);
}

/** Counts a search that found these passages. */
export function countRecalls(stateDir: string, agentId: string, passages: readonly string[]): void {
  try {
    const record = readDreamRecord(stateDir, agentId);
    const at = new Date().toISOString();
    for (const passage of passages) {
      const key = keyOf(blockDisplayText(passage.split('\n')));
      record.recalls[key] = { count: (record.recalls[key]?.count ?? 0) + 1, at };
    }
    writeDreamRecord(stateDir, agentId, record);
  } catch (error) {
    log('memory', `a search could not be counted: ${errorText(error)}`);
  }
}
