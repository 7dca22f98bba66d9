/*
 * Checks how a status report from the runtime changes the skill store, using a temporary room
 * whose files are real. One test feeds a report that marks plug-in skills, the other a report
 * whose skills are copied into the user's directory. Both open a new room before and close it
 * after, so the order of tests doesn't matter.
 */
import { createSkillRoom } from '@support/skillRoom';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { detectSkillsFromOpenClaw, syncSkillsFromOpenClaw, updatePluginSkillIdsFromReport } from './runtimeSkills';

let room: ReturnType<typeof createSkillRoom>;
beforeEach(() => {
  room = createSkillRoom();
});
afterEach(() => room.close());

test('tells skills of plug-ins from its own', () => {
  const extra = { source: 'openclaw-extra' };
  const { store } = room;
  room.write('data/SKILLs/plugged/SKILL.md', 'x');
  // Only the second and third entries count as foreign: the first lies inside the skills root, the
  // fourth has neither key nor directory and yields an empty id, the last has another source. The
  // second shares the root's path as a text prefix, yet isn't inside it.
  const skills = [
    { ...extra, skillKey: 'own', baseDir: room.at('data/SKILLs/own') },
    { ...extra, baseDir: room.at('data/SKILLs-of-plug-in/plugged') },
    { ...extra, skillKey: 'keyed' },
    extra,
    { skillKey: 'other', baseDir: '/x' },
  ];
  updatePluginSkillIdsFromReport(store, { skills });
  expect([...store.getPluginSkillIds()]).toEqual(['plugged', 'keyed']);
  // The folder lies in the user's directory, so only the plug-in ids make it built-in. 'keyed' has
  // no folder and isn't listed.
  expect(store.listSkills()).toMatchObject([{ id: 'plugged', isBuiltIn: true }]);
  updatePluginSkillIdsFromReport(store, {});
  expect(store.getPluginSkillIds().size).toBe(0);
});

test('copies what only the runtime has, once', () => {
  const { store } = room;
  room.write('state/tool/SKILL.md', 'x');
  room.write('state/tool/_meta.json', '{"slug":"tool"}');
  room.write('data/SKILLs/known/SKILL.md', 'x');
  const base = { bundled: false, source: 'workspace', baseDir: room.at('state/tool'), name: 'Tool', description: '' };
  // Detection drops 'known' and 'bundled'. The copying step refuses '../out' for its slash and
  // 'gone' because its directory doesn't exist.
  const report = {
    skills: [
      { ...base, skillKey: 'tool', disabled: true },
      { ...base, skillKey: 'known' },
      { ...base, skillKey: '../out' },
      { ...base, skillKey: 'gone', baseDir: room.at('state/gone') },
      { ...base, skillKey: 'bundled', bundled: true },
    ],
  };
  expect(syncSkillsFromOpenClaw(store, report)).toEqual({ synced: ['tool'] });
  expect(JSON.parse(room.read('data/SKILLs/tool/_meta.json'))).toEqual({
    slug: 'tool',
    openclawSourceDir: room.at('state/tool'),
  });
  expect(store.listSkillStates()).toContainEqual({ id: 'tool', enabled: false });
  // The copy is now listed as installed, so detection no longer returns it.
  expect(syncSkillsFromOpenClaw(store, report)).toEqual({ synced: [] });
  // A report without skills throws inside detection, which turns that into an error text.
  expect(detectSkillsFromOpenClaw(store, {})).toEqual({ skills: [], error: expect.any(String) });
});
