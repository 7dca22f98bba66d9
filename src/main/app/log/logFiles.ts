/*
 * Finds log files by name and age. listLogFiles scans a directory, and recentLogEntries filters
 * and sorts what it returns. Age comes from the time of the last change, not from the date in the
 * name.
 */
import fs from 'node:fs';
import path from 'node:path';

/** A file for the log archive. */
export interface LogEntry {
  archiveName: string;
  filePath: string;
}

const DAY_MS = 24 * 60 * 60 * 1000;
const OPENCLAW_DAILY_LOG_RE = /^openclaw-\d{4}-\d{2}-\d{2}\.log$/;
const OPENCLAW_DAILY_LOG_RETENTION_DAYS = 3;

/** Returns the matching files with their age in milliseconds. Skips unreadable ones. */
export function listLogFiles(directory: string, pattern: RegExp): (LogEntry & { age: number })[] {
  if (!fs.existsSync(directory)) return [];
  const now = Date.now();
  return fs.readdirSync(directory).flatMap(archiveName => {
    // The pattern must not have the `g` flag, because `test` would then continue from its last
    // position and could skip names.
    if (!pattern.test(archiveName)) return [];
    const filePath = path.join(directory, archiveName);
    try {
      return [{ archiveName, filePath, age: now - fs.statSync(filePath).mtimeMs }];
    } catch {
      // The file may have vanished since the listing, or be a dangling link.
      return [];
    }
  });
}

/**
 * Sorting by name puts files with a common prefix and an ISO date in order of their day, oldest
 * first.
 */
export function recentLogEntries(directory: string, pattern: RegExp, days: number): LogEntry[] {
  return listLogFiles(directory, pattern)
    .filter(({ age }) => age <= days * DAY_MS)
    .map(({ archiveName, filePath }) => ({ archiveName, filePath }))
    .sort((a, b) => (a.archiveName < b.archiveName ? -1 : 1));
}

/** The runtime's own log files. */
export function getRecentOpenClawDailyLogEntries(directory: string | null): LogEntry[] {
  if (!directory) return [];
  return recentLogEntries(directory, OPENCLAW_DAILY_LOG_RE, OPENCLAW_DAILY_LOG_RETENTION_DAYS);
}
