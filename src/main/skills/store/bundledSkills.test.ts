/*
 * Checks how the program's skills reach the user's folder and what remains after an interrupted
 * upgrade. Files are written into a bundled and a user root, the sync or the recovery runs, and
 * the resulting folders are compared. The text of a file names the root it was written to, which
 * shows whose copy has survived.
 */
import fs from 'node:fs';
import { createSkillRoom } from '@support/skillRoom';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { recoverInterruptedUpgrades } from '../install/place';
import { syncBundledSkillsToUserData } from './bundledSkills';

let room: ReturnType<typeof createSkillRoom>;
beforeEach(() => {
  room = createSkillRoom();
});
afterEach(() => room.close());

const sync = () => syncBundledSkillsToUserData(room.store, room.skills.installer.placer);
const files = (id: string) => fs.readdirSync(room.at('data/SKILLs', id)).sort();
const put = (root: 'bundled' | 'data/SKILLs', id: string, version: string, ...names: string[]) => {
  room.write(`${root}/${id}/SKILL.md`, `---\nversion: "${version}"\n---\n${root}`);
  for (const name of names) room.write(`${root}/${id}/${name}`, root);
};

test('brings new and newer skills, and leaves the user what is theirs', async () => {
  put('bundled', 'new', '1');
  // Versions are compared by number: 1.10 is newer than 1.9, although it would sort before it as
  // text. The refresh drops `old.js` and `_meta.json` but keeps the user's `.env` and
  // `accounts.json`.
  put('bundled', 'newer', '1.10', 'new.js', '.env');
  put('data/SKILLs', 'newer', '1.9', 'old.js', '.env', 'accounts.json', '_meta.json');
  put('bundled', 'older', '1', 'new.js');
  put('data/SKILLs', 'older', '2');
  // The versions are equal, but the user's copy has a `package.json` and no `node_modules`, so it
  // is repaired. A repair is laid on top of the old folder, which is why `notes.txt` stays.
  put('bundled', 'broken', '1', 'package.json', 'node_modules/a.js', 'accounts.json');
  put('data/SKILLs', 'broken', '1', 'package.json', 'accounts.json', 'notes.txt');
  put('bundled', 'upgrading', '2');
  // Only the set-aside folder exists, as after a crash in mid-upgrade. The sync must not put a new
  // copy in its place.
  put('data/SKILLs', 'upgrading.upgrading', '1');
  // Missing from the defaults below, so it is taken for a folder that does not belong to the
  // program and is not copied.
  put('bundled', 'stranger', '1');
  const defaults = Object.fromEntries(
    ['new', 'newer', 'older', 'broken', 'upgrading'].map((id, order) => [id, { order }]),
  );
  room.write('bundled/skills.config.json', JSON.stringify({ defaults }));
  // The user's order 9 has to win over the bundled 1, and the unknown key `mine` has to survive
  // the merge.
  room.write('data/SKILLs/skills.config.json', '{"mine":1,"defaults":{"newer":{"order":9}}}');

  expect(await sync()).toBe(true);
  expect(files('new')).toEqual(['SKILL.md']);
  expect(files('newer')).toEqual(['.env', 'SKILL.md', 'accounts.json', 'new.js']);
  expect(room.read('data/SKILLs/newer/.env')).toBe('data/SKILLs');
  expect(files('older')).toEqual(['SKILL.md']);
  expect(files('broken')).toEqual(['SKILL.md', 'accounts.json', 'node_modules', 'notes.txt', 'package.json']);
  expect(room.read('data/SKILLs/broken/accounts.json')).toBe('data/SKILLs');
  expect(fs.existsSync(room.at('data/SKILLs/upgrading'))).toBe(false);
  expect(fs.existsSync(room.at('data/SKILLs/stranger'))).toBe(false);
  expect(JSON.parse(room.read('data/SKILLs/skills.config.json'))).toEqual({
    mine: 1,
    defaults: {
      newer: { order: 9 },
      new: { order: 0 },
      older: { order: 2 },
      broken: { order: 3 },
      upgrading: { order: 4 },
    },
  });
  // Recovery gives version 1 its name back, so the next sync finds 2 > 1 and refreshes it. The
  // sync after that has nothing left to do.
  recoverInterruptedUpgrades(room.store.getSkillsRoot());
  expect(await sync()).toBe(true);
  expect(await sync()).toBe(false);
});

test.each([
  ['while the new version was copied', ['a', 'a.incoming'], 'a'],
  ['before the new version had its name', ['a.upgrading', 'a.incoming'], 'a.upgrading'],
  ['before the old version was removed', ['a', 'a.upgrading'], 'a'],
])('there is one whole version after a crash %s', (_when, folders, whole) => {
  // Each folder gets its own name as its version, so the version read at the end tells which
  // folder became `a`.
  for (const folder of folders) put('data/SKILLs', folder, folder);
  recoverInterruptedUpgrades(room.store.getSkillsRoot());
  expect(fs.readdirSync(room.at('data/SKILLs'))).toEqual(['a']);
  expect(room.store.listSkills()).toMatchObject([{ id: 'a', version: whole }]);
});

test('a missing directory of the program is normal', async () => {
  fs.rmSync(room.at('bundled'), { recursive: true });
  expect(await sync()).toBe(false);
});
