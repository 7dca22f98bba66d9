/*
 * Moves the configuration file aside, within its own directory, under a name that is still free.
 * The plain name is tried first, then one with the time, then the time with a growing number.
 */
import fs from 'node:fs';
import path from 'node:path';
import { formatLocalTimestamp } from '@main/ground/localTime';

export interface OpenClawConfigBackupResult {
  originalPath: string;
  /** Absent when there was no file. */
  backupPath?: string;
}

/** `20250314-090502`, local time. */
export const formatOpenClawBackupTimestamp = (date: Date) =>
  formatLocalTimestamp(date).slice(0, 19).replaceAll(/[-:]/g, '').replace('T', '-');

/** Returns a free name, so that no earlier backup is overwritten. */
export function resolveOpenClawConfigBackupPath(configPath: string, exists = fs.existsSync, now = new Date()): string {
  const place = (name: string) => path.join(path.dirname(configPath), name);
  const plain = place('openclaw-bak.json');
  if (!exists(plain)) return plain;
  const stem = `openclaw-bak-${formatOpenClawBackupTimestamp(now)}`;
  if (!exists(place(`${stem}.json`))) return place(`${stem}.json`);
  // Reached only if a backup with the same second exists. That one counts as the first, so
  // numbering begins with `-2`.
  let number = 2;
  while (exists(place(`${stem}-${number}.json`))) number++;
  return place(`${stem}-${number}.json`);
}

/**
 * Renames instead of copying, so afterwards no file is left at `configPath`. An error from the
 * rename goes to the caller.
 */
export function backupOpenClawConfig(configPath: string): OpenClawConfigBackupResult {
  if (!fs.existsSync(configPath)) return { originalPath: configPath };
  const backupPath = resolveOpenClawConfigBackupPath(configPath);
  fs.renameSync(configPath, backupPath);
  return { originalPath: configPath, backupPath };
}
