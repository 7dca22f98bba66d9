/*
 * Runs the migration on real directories below a temporary root that each test gets anew. The
 * result is compared as a map from relative file name to text, so one `toEqual` shows missing,
 * surplus and changed files together. A plain `Map` serves as the key-value store, which lets a
 * test read the done mark or take it away.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { MANAGED_MARKER } from './agentsMd';
import { migrateMainAgentWorkspace } from './mainWorkspaceMigration';

/**
 * Written out instead of imported, so a changed key in the code fails here. Under a new key the
 * migration would run again for users who have finished it.
 */
const KEY = 'migration.mainAgentWorkspace.v3.completed';
let root: string;
let store: Map<string, unknown>;
beforeEach(() => {
  root = fs.mkdtempSync(path.join(os.tmpdir(), 'move-'));
  store = new Map();
});
afterEach(() => fs.rmSync(root, { recursive: true }));

const state = () => path.join(root, 'state');
const old = () => path.join(root, 'old');
const migrate = (from = old()) => migrateMainAgentWorkspace(state(), from, store);
const write = (dir: string, files: Record<string, string>) => {
  for (const [name, text] of Object.entries(files)) {
    fs.mkdirSync(path.dirname(path.join(dir, name)), { recursive: true });
    fs.writeFileSync(path.join(dir, name), text);
  }
};
/** Every file of the new workspace with its text; the moment in a name is left out. */
const moved = () => {
  const workspace = path.join(state(), 'workspace-main');
  const names = fs.readdirSync(workspace, { recursive: true, encoding: 'utf8' });
  const files = names.filter(name => fs.statSync(path.join(workspace, name)).isFile()).sort();
  // Fourteen digits in a row are the stamp of a conflict copy. The date in `2026-01-01` has no
  // such run and stays.
  return Object.fromEntries(
    files.map(name => [name.replace(/\d{14}/, 'NOW'), fs.readFileSync(path.join(workspace, name), 'utf8')]),
  );
};

test('takes everything along and replaces nothing, however often it is cut off', () => {
  write(old(), {
    'memory/2026-01-01.md': 'old note',
    'memory/deep/a.md': 'deep',
    'MEMORY.md': '- likes tea\n- lives in Ulm\n',
    'AGENTS.md': `Be brief.\n\n${MANAGED_MARKER}\nold policies`,
    'IDENTITY.md': 'Ada',
    'USER.md': 'Old user',
  });
  write(path.join(state(), 'workspace-main'), {
    'memory/2026-01-01.md': 'new note',
    'MEMORY.md': '- likes tea\n',
    'AGENTS.md': `Be kind.\n\n${MANAGED_MARKER}\n\nnew policies\n`,
    'IDENTITY.md': ' ',
    'USER.md': 'New user',
  });
  // One rule per file: a blank target (`IDENTITY.md`) counts as missing, a differing note gets a
  // copy beside it, and a differing `USER.md` stays without one.
  const expected = {
    'AGENTS.md': `Be kind.\n\nBe brief.\n\n${MANAGED_MARKER}\n\nnew policies\n`,
    'IDENTITY.md': 'Ada',
    'MEMORY.md': '- likes tea\n- lives in Ulm\n',
    'MEMORY.md.bak': '- likes tea\n',
    'USER.md': 'New user',
    'memory/2026-01-01.md': 'new note',
    'memory/2026-01-01.migrated-NOW.md': 'old note',
    'memory/deep/a.md': 'deep',
  };
  migrate();
  expect(moved()).toEqual(expected);
  expect(store.get(KEY)).toBe('1');
  // Without its mark the migration runs in full again, as after an interruption. The same result
  // proves that no second conflict copy appears and `Be brief.` is not added twice.
  store.clear();
  migrate();
  expect(moved()).toEqual(expected);
});

test.each([
  ['no old directory', () => ' '],
  ['the same directory', () => `${path.join(state(), 'workspace-main')}${path.sep}`],
])('is done at once with %s', (_, from) => {
  migrate(from());
  expect([moved(), store.get(KEY)]).toEqual([{}, '1']);
});

test('tries again at the next start what could not be read, and never after it was done', () => {
  write(old(), { 'IDENTITY.md': 'Ada' });
  // A directory in place of the file makes this step report an error, while `IDENTITY.md` is still
  // copied.
  fs.mkdirSync(path.join(old(), 'MEMORY.md'));
  migrate();
  expect([moved(), store.get(KEY)]).toEqual([{ 'IDENTITY.md': 'Ada' }, undefined]);
  fs.rmdirSync(path.join(old(), 'MEMORY.md'));
  migrate();
  expect(store.get(KEY)).toBe('1');
  write(old(), { 'USER.md': 'late' });
  migrate();
  expect(moved()).toEqual({ 'IDENTITY.md': 'Ada' });
});
