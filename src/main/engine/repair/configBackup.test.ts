/*
 * Asks for four names at one fixed moment, with a set standing in for the file system, and expects
 * each to avoid those before it.
 */
import { expect, test } from 'vitest';
import { resolveOpenClawConfigBackupPath } from './configBackup';

test('every backup finds a free name', () => {
  const taken = new Set<string>();
  // Months count from 0, so the 2 is March and appears as `03` in the names.
  const now = new Date(2025, 2, 14, 9, 5, 2);
  const names = [1, 2, 3, 4].map(() => {
    const name = resolveOpenClawConfigBackupPath('/state/openclaw.json', file => taken.has(String(file)), now);
    taken.add(name);
    return name;
  });
  expect(names).toEqual([
    '/state/openclaw-bak.json',
    '/state/openclaw-bak-20250314-090502.json',
    '/state/openclaw-bak-20250314-090502-2.json',
    '/state/openclaw-bak-20250314-090502-3.json',
  ]);
});
