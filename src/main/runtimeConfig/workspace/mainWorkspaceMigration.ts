/*
 * Runs a fixed list of steps that carry files from the old directory into the main workspace, and
 * sets a done mark only if no step reported an error. Each step tells whether it changed something
 * and whether it failed. The results are merged, so a reported failure does not keep the later
 * steps from running, but the next call goes through the whole list again. The copying steps
 * therefore compare with the destination first and leave alone what has already arrived.
 */
import fs from 'node:fs';
import path from 'node:path';
import { atomicWriteFile } from '@main/ground/files';
import { readFileBeforeWrite } from '../files';
import { syncMemoryFileOnWorkspaceChange } from '../memory/memoryMoves';
import { AGENTS_MD_FILENAME, MANAGED_MARKER } from './agentsMd';
import { BOOTSTRAP_FILE_NAMES, getMainAgentWorkspacePath } from './paths';

const LOG = '[OpenClaw Migration]';
const DONE_KEY = 'migration.mainAgentWorkspace.v3.completed';

interface KeyValueStore {
  get(key: string): unknown;
  set(key: string, value: unknown): void;
}

interface StepResult {
  changed: boolean;
  error: boolean;
}

/**
 * Shared by all steps and never modified, because `mergeResult` builds a new object.
 */
const UNCHANGED: StepResult = { changed: false, error: false };
const CHANGED: StepResult = { changed: true, error: false };
const mergeResult = (a: StepResult, b: StepResult): StepResult => ({
  changed: a.changed || b.changed,
  error: a.error || b.error,
});

/**
 * Earlier versions kept the main agent's files in the user's working directory. This copies them into its own
 * workspace, once. Existing files are not replaced, and the old ones stay.
 */
export function migrateMainAgentWorkspace(stateDir: string, oldWorkingDirectory: string, store: KeyValueStore): void {
  if (store.get(DONE_KEY) === '1') return;
  const from = oldWorkingDirectory.trim();
  const to = getMainAgentWorkspacePath(stateDir);
  console.info(`${LOG} Starting main agent workspace migration:`, from || '(empty)', to);
  try {
    // Comes before the checks below, so the workspace exists even when there is nothing to copy.
    // On failure the mark stays unset and the next call tries again.
    fs.mkdirSync(to, { recursive: true });
  } catch (error) {
    console.error(`${LOG} Failed to create destination workspace:`, error);
    return;
  }
  if (!from) console.info(`${LOG} No previous working directory configured, marking done`);
  else if (path.resolve(from) === path.resolve(to)) {
    // `path.resolve` makes both paths absolute and drops a trailing separator, so
    // `/s/workspace-main/` and `/s/workspace-main` count as the same.
    console.info(`${LOG} Source and destination are identical, marking done`);
  } else if (moveFiles(from, to).error) {
    console.warn(`${LOG} Main agent workspace migration completed with errors; it will retry on next startup`);
    return;
  } else console.info(`${LOG} Main agent workspace migration completed`);
  store.set(DONE_KEY, '1');
}

function moveFiles(from: string, to: string): StepResult {
  // The steps are stored as functions, so nothing is touched until the reduce below reaches them
  // in this order.
  const steps: [name: string, run: () => StepResult][] = [
    // Has to be first, because the next step creates an empty directory with this name.
    ['memory/ directory', () => mergeDirIfNeeded(path.join(from, 'memory'), path.join(to, 'memory'))],
    ['MEMORY.md', () => moveMemoryFile(from, to)],
    [
      'AGENTS.md user content',
      () => mergeAgentsMdUserContent(path.join(from, AGENTS_MD_FILENAME), path.join(to, AGENTS_MD_FILENAME)),
    ],
    ...BOOTSTRAP_FILE_NAMES.map((name): [string, () => StepResult] => [
      name,
      () => copyIfNeeded(path.join(from, name), path.join(to, name)),
    ]),
  ];
  return steps.reduce((total, [name, run]) => {
    const result = run();
    if (result.changed) console.info(`${LOG} Migrated ${name}`);
    return mergeResult(total, result);
  }, UNCHANGED);
}

function moveMemoryFile(from: string, to: string): StepResult {
  const { synced, error } = syncMemoryFileOnWorkspaceChange(from, to);
  console.info(`${LOG} MEMORY.md migration: synced=${synced}`, error ?? '');
  return { changed: synced, error: error !== undefined };
}

/** Returns undefined if there is no such file or nothing in it. */
function readNonEmptyText(file: string): string | undefined {
  try {
    if (!fs.statSync(file).isFile()) return undefined;
    const text = fs.readFileSync(file, 'utf8');
    // White space alone counts as nothing, but text is returned untrimmed, so that a copy equals
    // its source.
    return text.trim() ? text : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Turns an exception into a result with `error` set, so that one bad file does not end the whole
 * run. In a directory merge each file has its own attempt, and the outer one only catches failures
 * of the directory itself.
 */
function attempt(what: string, step: () => StepResult): StepResult {
  try {
    return step();
  } catch (error) {
    console.error(`${LOG} ${what}:`, error);
    return { changed: false, error: true };
  }
}

function copyIfNeeded(from: string, to: string): StepResult {
  return attempt(`Failed to copy ${from} to ${to}`, () => {
    const text = readNonEmptyText(from);
    // Text in the destination wins, and unlike in `memory/` no copy of the old text is put beside
    // it.
    if (text === undefined || readNonEmptyText(to) !== undefined) return UNCHANGED;
    atomicWriteFile(to, text);
    return CHANGED;
  });
}

function copyFilePreservingDestination(from: string, to: string): StepResult {
  return attempt(`Failed to copy ${from} to ${to}`, () => {
    const text = readNonEmptyText(from);
    const present = readNonEmptyText(to);
    // Equal texts need nothing, which also covers a file copied by an earlier run.
    if (text === undefined || present === text) return UNCHANGED;
    if (present === undefined) {
      atomicWriteFile(to, text);
      return CHANGED;
    }
    // An earlier attempt may have been interrupted after creating it.
    if (conflictCopies(to).some(copy => readNonEmptyText(copy) === text)) return UNCHANGED;
    const copy = buildConflictPath(to);
    atomicWriteFile(copy, text);
    console.info(`${LOG} Preserved conflicting file as ${copy}`);
    return CHANGED;
  });
}

/**
 * Used both for finding and for naming copies, and the two must agree, or every repeated run would
 * add one more copy. `/w/memory/2026-01-01.md` gives `2026-01-01.migrated-`.
 */
const conflictPrefix = (file: string) => `${path.parse(file).name}.migrated-`;

/**
 * The directory must exist. The caller gets here only after it has read a file in it.
 */
function conflictCopies(file: string): string[] {
  const dir = path.dirname(file);
  return fs
    .readdirSync(dir)
    .filter(name => name.startsWith(conflictPrefix(file)))
    .map(name => path.join(dir, name));
}

function buildConflictPath(file: string): string {
  const { dir, ext } = path.parse(file);
  // The time in UTC down to the second: `2026-01-02T03:04:05.678Z` becomes `20260102030405678`,
  // cut to `20260102030405`.
  const stamp = new Date().toISOString().replace(/\D/g, '').slice(0, 14);
  // If the name is taken, `-1`, `-2` and so on follow the stamp until one is free, so no earlier
  // copy is overwritten.
  for (let count = 0; ; count++) {
    const copy = path.join(dir, `${conflictPrefix(file)}${stamp}${count ? `-${count}` : ''}${ext}`);
    if (!fs.existsSync(copy)) return copy;
  }
}

function mergeDirIfNeeded(from: string, to: string): StepResult {
  return attempt(`Failed to merge directory ${from}`, () => {
    // A missing directory gives undefined here and is no error. Other failures of `statSync` throw
    // and are reported by `attempt`.
    if (!fs.statSync(from, { throwIfNoEntry: false })?.isDirectory()) return UNCHANGED;
    fs.mkdirSync(to, { recursive: true });
    return fs.readdirSync(from, { withFileTypes: true }).reduce((total, entry) => {
      const [source, target] = [path.join(from, entry.name), path.join(to, entry.name)];
      if (entry.isDirectory()) return mergeResult(total, mergeDirIfNeeded(source, target));
      // A symbolic link is neither a file nor a directory to `readdirSync`, so it is passed over.
      return entry.isFile() ? mergeResult(total, copyFilePreservingDestination(source, target)) : total;
    }, UNCHANGED);
  });
}

/**
 * The text before the first marker, or the whole text if there is no marker. A file that begins
 * with the marker gives an empty string.
 */
const userPart = (text: string) => text.split(MANAGED_MARKER, 1)[0]!.trim();

/** Copies only the user's part, because the rest is rewritten anyway. */
function mergeAgentsMdUserContent(from: string, to: string): StepResult {
  return attempt('Failed to migrate AGENTS.md user content', () => {
    const added = userPart(readNonEmptyText(from) ?? '');
    const present = readFileBeforeWrite(to);
    // This check makes the step repeatable: once merged, the old text is found in the destination
    // and not added again.
    if (!added || present.includes(added)) return UNCHANGED;
    const markerAt = present.indexOf(MANAGED_MARKER);
    // From `Be kind.`, marker and `new policies`, `own` becomes `Be kind.` and `managed`
    // everything from the marker on. The old text goes between them, because whatever stands below
    // the marker would be taken for the managed part next time.
    const own = markerAt < 0 ? present.trimEnd() : userPart(present);
    const managed = markerAt < 0 ? '' : present.slice(markerAt).trimEnd();
    atomicWriteFile(to, `${[own, added, managed].filter(part => part.trim()).join('\n\n')}\n`);
    return CHANGED;
  });
}
