import fs from 'node:fs';
import path from 'node:path';
import { errorText } from '@shared/errorText';
import { readFileBeforeWrite } from '../files';
import { resolveMemoryFilePath } from '../workspace/paths';
import { appendMemoryTexts, parseMemoryMd } from './memoryFile';

const LOG = '[OpenClawMemory]';
/** The memories that earlier versions kept in the database. */
export interface MemoryMigrationSource {
  isMigrationDone(): boolean;
  getActiveMemoryTexts(): string[];
  markMigrationDone(): void;
}

/** Moves the database's memories into the file, once. A failed attempt is made again the next time. */
export function migrateSqliteToMemoryMd(file: string, source: MemoryMigrationSource): number {
  if (source.isMigrationDone()) return 0;
  console.info(`${LOG} Migration: starting SQLite → MEMORY.md migration`, file);
  const texts = source.getActiveMemoryTexts();
  if (!texts.length) {
    console.info(`${LOG} Migration: no active SQLite memories found, marking done`);
    source.markMigrationDone();
    return 0;
  }
  try {
    const added = appendMemoryTexts(file, texts);
    console.info(`${LOG} Migration: completed — ${added} added, ${texts.length - added} skipped as duplicates`);
    source.markMigrationDone();
    return added;
  } catch (error) {
    console.error(`${LOG} Migration: FAILED —`, errorText(error));
    return 0;
  }
}

/** Takes the memories along when the workspace moves. The old file stays as it is. */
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
