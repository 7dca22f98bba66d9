/*
 * Checks the skill store against real files in a temporary directory, with a plain object in place
 * of the settings. The directory, the settings and the kit flag are reset before each test. The
 * stores made within a test share them, so what one store saves the next one reads.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { SkillStore } from './skillStore';

let root: string;
let stored: Record<string, unknown>;
let kitInstalled: boolean;

beforeEach(() => {
  root = fs.mkdtempSync(path.join(os.tmpdir(), 'skills-'));
  stored = {};
  kitInstalled = false;
});
afterEach(() => fs.rmSync(root, { recursive: true }));

/**
 * Builds a new store on each call, so a remembered choice must have gone through `stored`.
 */
const skills = () =>
  new SkillStore({
    getStore: () => ({
      get: key => stored[key],
      set: (key, value) => {
        stored[key] = value;
      },
    }),
    userData: root,
    bundledRoot: path.join(root, 'bundled'),
    isComputerUseKitInstalled: () => kitInstalled,
  });

function write(file: string, text: string) {
  fs.mkdirSync(path.dirname(path.join(root, file)), { recursive: true });
  fs.writeFileSync(path.join(root, file), text);
}

test('lists what is installed, in the order the program gives, the user’s copy first', () => {
  // The orders 0 and 1 put writer before reader. A skill without an entry gets 999 and comes last.
  write('bundled/skills.config.json', '{"defaults":{"writer":{"order":0},"reader":{"order":1,"enabled":false}}}');
  write('bundled/writer/SKILL.md', '---\nname: Writer\n---\nold');
  write('bundled/reader/SKILL.md', 'Reads things.');
  write('SKILLs/writer/SKILL.md', '---\nname: My writer\nversion: 2\n---\nnew');
  // The definition can't be parsed as YAML, but the skill stays listed, with its folder name as
  // its name.
  write('SKILLs/broken yaml/SKILL.md', '---\nname: [\n---\ntext');
  write('SKILLs/no skill/readme.md', '');
  // The link's target doesn't exist, so no definition is found behind it and it is left out.
  fs.symlinkSync(path.join(root, 'nowhere'), path.join(root, 'SKILLs/dangling'));

  expect(
    skills()
      .listSkills()
      .map(({ id, name, enabled, isBuiltIn, version }) => [id, name, enabled, isBuiltIn, version]),
  ).toEqual([
    ['writer', 'My writer', true, true, '2'],
    ['reader', 'reader', false, true, undefined],
    ['broken yaml', 'broken yaml', true, false, undefined],
  ]);
});

test('remembers what the user switched, also as earlier versions kept it', () => {
  write('SKILLs/a/SKILL.md', 'a');
  stored.skills_state = [{ id: 'a', enabled: false, name: 'a' }];
  expect(skills().listSkillStates()).toEqual([{ id: 'a', enabled: false }]);
  // Reading alone converts the old list and saves it as a map from id to state, without the name.
  expect(stored.skills_state).toEqual({ a: { enabled: false } });
  skills().setEnabled('a', true);
  expect(skills().listSkills()[0]?.enabled).toBe(true);
});

test('hides the computer-use skill until its kit is installed', () => {
  write('SKILLs/computer-use/SKILL.md', 'x');
  expect(skills().listSkills()).toEqual([]);
  kitInstalled = true;
  expect(skills().listSkills()).toHaveLength(1);
});
