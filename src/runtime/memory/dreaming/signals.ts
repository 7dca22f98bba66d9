import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { errorText } from '@shared/errorText';
import { isRecord, parseJson } from '@shared/json';
import type { DreamingMemoryEntry } from '@shared/memory/dreaming';
import { blockDisplayText } from '@shared/memory/segments';
import { log } from '../../log';
import { PRIVATE_DIR, replaceFile } from '../../sessions/files';

/** What is known of notes beside their text. It lies beside the index and outlasts it. */
export interface DreamRecord {
  lastSweepAt?: number;
  /** By key: how many searches found a note, and when last. */
  recalls: Record<string, { count: number; at: string }>;
  /** By key: how many sweeps weighed a note. */
  weighed: Record<string, number>;
  /** Notes that lasting entries were made of: they are never weighed again. */
  settled: string[];
  promoted: DreamingMemoryEntry[];
}

const recordFile = (stateDir: string, agentId: string) => join(stateDir, 'memory', `${agentId}.dreams.json`);

export function readDreamRecord(stateDir: string, agentId: string): DreamRecord {
  let stored: unknown;
  try {
    stored = parseJson(readFileSync(recordFile(stateDir, agentId), 'utf8'));
  } catch {
    // Nothing is known yet.
  }
  return { recalls: {}, weighed: {}, settled: [], promoted: [], ...(isRecord(stored) && stored) };
}

export function writeDreamRecord(stateDir: string, agentId: string, record: DreamRecord): void {
  const file = recordFile(stateDir, agentId);
  mkdirSync(dirname(file), { recursive: true, mode: PRIVATE_DIR });
  replaceFile(file, JSON.stringify(record));
}

/** The same words are the same note, however they are set. */
export function keyOf(text: string): string {
  const words = text
    .toLowerCase()
    .replace(/[\s\p{P}]+/gu, ' ')
    .trim();
  return createHash('sha256').update(words).digest('hex').slice(0, 16);
}

/** A search has found these passages. */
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
