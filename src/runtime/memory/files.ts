import { existsSync, readdirSync, statSync } from 'node:fs';
import { appendFile, mkdir, readFile } from 'node:fs/promises';
import { join, sep } from 'node:path';
import { MEMORY_OFF_FILE } from '@shared/runtime';

export const MEMORY_FILE = 'MEMORY.md';
const NOTES_DIR = 'memory';
const NOTE_OF_A_DAY = /^\d{4}-\d{2}-\d{2}\b.*\.md$/;

/** Checked for every run, because the user can switch memory off at any time. */
export const isMemoryOff = (stateDir: string) => existsSync(join(stateDir, MEMORY_OFF_FILE));

/** The agent that the memory belongs to. */
export interface MemoryOwner {
  agentId: string;
  workspace: string;
  stateDir: string;
}

export interface MemoryFile {
  path: string;
  /** Changes with the file. */
  stamp: string;
}

/** Returns the daily notes, oldest first. */
export function notesOf(workspace: string): MemoryFile[] {
  const folder = join(workspace, NOTES_DIR) + sep; // joined once, because there may be a note for every day of years
  return noteNamesOf(workspace)
    .sort()
    .flatMap(name => memoryFile(folder + name));
}

export const hasNotes = (workspace: string) => noteNamesOf(workspace).length > 0;

function noteNamesOf(workspace: string): string[] {
  try {
    return readdirSync(join(workspace, NOTES_DIR)).filter(name => NOTE_OF_A_DAY.test(name));
  } catch {
    return [];
  }
}

export const memoryFilesOf = (workspace: string) => [
  ...memoryFile(join(workspace, MEMORY_FILE)),
  ...notesOf(workspace),
];

function memoryFile(path: string): MemoryFile[] {
  const stamp = stampOf(path);
  return stamp ? [{ path, stamp }] : [];
}

/**
 * Returns a text that changes with any of the memory files. Every search needs it, and mostly nothing has changed, so
 * it is built without a record for each file.
 */
export function memoryStateOf(workspace: string): string {
  const folder = join(workspace, NOTES_DIR) + sep;
  let state = `${folder} ${stampOf(join(workspace, MEMORY_FILE))}`;
  for (const name of noteNamesOf(workspace)) state += `\n${name} ${stampOf(folder + name)}`;
  return state;
}

const MAY_BE_MISSING = { throwIfNoEntry: false } as const;

/** Returns an empty text if there is no such file. */
function stampOf(path: string): string {
  const stats = statSync(path, MAY_BE_MISSING);
  return stats?.isFile() ? `${stats.mtimeMs} ${stats.size}` : '';
}

/** Returns the local date. */
export function dayOf(time: Date): string {
  const two = (number: number) => String(number).padStart(2, '0');
  return `${time.getFullYear()}-${two(time.getMonth() + 1)}-${two(time.getDate())}`;
}

/** Adds sentences to today's notes, unless they are already there. */
export async function noteToday(workspace: string, sentences: readonly string[]): Promise<void> {
  const path = join(workspace, NOTES_DIR, `${dayOf(new Date())}.md`);
  const present = await readFile(path, 'utf8').catch(() => '');
  const added = sentences.filter(sentence => !present.includes(sentence));
  if (!added.length) return;
  await mkdir(join(workspace, NOTES_DIR), { recursive: true });
  const gap = present && !present.endsWith('\n') ? '\n' : '';
  await appendFile(path, `${gap}${added.map(sentence => `- ${sentence}\n`).join('')}`);
}
