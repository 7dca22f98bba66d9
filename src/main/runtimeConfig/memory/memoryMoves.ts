import fs from 'node:fs';
import path from 'node:path';
import { errorText } from '@shared/errorText';
import { readFileBeforeWrite } from '../files';
import { resolveMemoryFilePath } from '../workspace/paths';
import { appendMemoryTexts, parseMemoryMd } from './memoryFile';

const LOG = '[OpenClawMemory]';
/** Memories from earlier versions, which kept them in the database. */
export interface MemoryMigrationSource {
  isMigrationDone(): boolean;
  getActiveMemoryTexts(): string[];
  markMigrationDone(): void;
}

/** Copies the memories from the database to the file, once. After a failure it tries again the next time. */
export function migrateSqliteToMemoryMd(file: string, source: MemoryMigrationSource): number {
  if (source.isMigrationDone()) return 0;
  console.info(`${LOG} Migration: starting SQLite → MEMORY.md migration`, file);
  try {
    const texts = source.getActiveMemoryTexts();
    if (!texts.length) {
      console.info(`${LOG} Migration: no active SQLite memories found, marking done`);
      source.markMigrationDone();
      return 0;
    }
    const added = appendMemoryTexts(file, texts);
    console.info(`${LOG} Migration: completed — ${added} added, ${texts.length - added} skipped as duplicates`);
    source.markMigrationDone();
    return added;
  } catch (error) {
    console.error(`${LOG} Migration: FAILED —`, errorText(error));
    return 0;
  }
}

/** Copies the memories when the workspace moves. The old file stays. */
export function syncMemoryFileOnWorkspaceChange(oldDir: string, newDir: string): { synced: boolean; error?: string } {
  const [from, to] = [resolveMemoryFilePath(oldDir), resolveMemoryFilePath(newDir)];
  if (from === to) {
    console.info(`${LOG} Workspace sync: same path, skipping`);
    return { synced: false };
  }
  console.info(`${LOG} Workspace sync:`, from, to);
  try {
    const entries = parseMemoryMd(readFileBeforeWrite(from));
    if (!entries.length) {
      console.info(`${LOG} Workspace sync: old MEMORY.md has no entries, skipping`);
      return { synced: false };
    }
    const copied = appendMemoryTexts(
      to,
      entries.map(({ text }) => text),
    );
    fs.mkdirSync(path.join(newDir, 'memory'), { recursive: true });
    console.info(`${LOG} Workspace sync: done — copied ${copied} of ${entries.length}`);
    return { synced: true };
  } catch (error) {
    console.error(`${LOG} Workspace sync: FAILED —`, errorText(error));
    return { synced: false, error: errorText(error) };
  }
}
