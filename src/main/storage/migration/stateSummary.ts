/*
 * Condenses the agent runtime's state directory into file counts, a total size and one checksum
 * over names and contents. The files are walked without the excluded ones and put into an order
 * that doesn't depend on the system's language, and then hashed one after another; the counts come
 * from the same sorted list.
 */
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { RUNTIME_STATE_DIR } from '@main/ground/constants';
import { errorText } from '@shared/errorText';
import { addFile, createChunk } from '../hashing';
import { isExcluded } from './exclusions';
import { walk } from './walk';

/** Describes the files of the agent runtime, so that copies can be compared. */
export interface OpenClawStateMigrationSummary {
  exists: boolean;
  error?: string;
  fileCount?: number;
  totalSizeBytes?: number;
  checksumSha256?: string;
  cronFileCount?: number;
  cronRunFileCount?: number;
  agentSessionFileCount?: number;
  openclawConfigExists?: boolean;
  /** Only for people who look into the manifest. */
  sampledRelativePaths?: string[];
}

const SAMPLES = 50;

/** The same on every machine: its own language would sort Chinese names in another order. */
const { compare } = new Intl.Collator('en');

/**
 * The collator can call different strings equal, such as á as one character and as an a with a
 * combining accent. Comparing the code units then decides, so 0 is left for identical strings.
 */
export function compareNames(a: string, b: string): number {
  return compare(a, b) || (a < b ? -1 : Number(a > b));
}

/** `root` is a user data directory or a copy of one. */
export function readOpenClawStateMigrationSummarySync(root: string): OpenClawStateMigrationSummary {
  const state = path.join(root, RUNTIME_STATE_DIR);
  const stat = fs.statSync(state, { throwIfNoEntry: false });
  if (!stat) return { exists: false };
  if (!stat.isDirectory()) return { exists: false, error: `${RUNTIME_STATE_DIR} is not a directory` };
  try {
    // `walk` lists nothing if its root is a link, so a linked state directory is resolved first.
    // Exclusions are matched against paths from the user data directory, hence the prefix.
    const files = [...walk(fs.realpathSync(state), name => isExcluded(`${RUNTIME_STATE_DIR}/${name}`))]
      .filter(({ stat }) => stat.isFile())
      .sort((a, b) => compareNames(a.relativePath, b.relativePath));
    const hash = createHash('sha256');
    const chunk = createChunk();
    for (const { relativePath, absolutePath, stat } of files) {
      // The separators keep name and size apart: without them, `a1` with 2 bytes and `a` with 12
      // would both start as "a12".
      hash.update(`${relativePath}\0${stat.size}\0`);
      addFile(hash, absolutePath, chunk);
      hash.update('\0');
    }
    const names = files.map(({ relativePath }) => relativePath);
    // The groups overlap: `cron/runs/a.jsonl` counts as a cron file and as a cron run.
    const count = (isMeant: (name: string) => boolean) => names.filter(isMeant).length;
    return {
      exists: true,
      fileCount: files.length,
      totalSizeBytes: files.reduce((sum, { stat }) => sum + stat.size, 0),
      checksumSha256: hash.digest('hex'),
      cronFileCount: count(name => name === 'cron' || name.startsWith('cron/')),
      cronRunFileCount: count(name => name.startsWith('cron/runs/')),
      agentSessionFileCount: count(name => name.includes('/sessions/')),
      openclawConfigExists: names.includes('openclaw.json'),
      sampledRelativePaths: names.slice(0, SAMPLES),
    };
  } catch (error) {
    return { exists: true, error: errorText(error) };
  }
}
