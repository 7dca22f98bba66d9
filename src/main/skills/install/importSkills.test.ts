/*
 * Checks both modes of importSkills against real directories. Each test starts with two disabled
 * skills of the user, "style" and "own", and a source that has a newer "style", a new "second" and
 * a plain file that must be ignored.
 */
import { createSkillRoom } from '@support/skillRoom';
import { afterEach, beforeEach, expect, test } from 'vitest';

let room: ReturnType<typeof createSkillRoom>;
beforeEach(() => {
  room = createSkillRoom();
  room.write('data/SKILLs/style/SKILL.md', 'old');
  room.write('data/SKILLs/style/notes.txt', 'own');
  room.write('data/SKILLs/own/SKILL.md', 'own');
  room.skills.setSkillEnabled('own', false);
  room.skills.setSkillEnabled('style', false);
  room.write('sources/style/SKILL.md', 'new');
  room.write('sources/second/SKILL.md', 'new');
  room.write('sources/README.md', 'no skill');
});
afterEach(() => room.close());

test('adds the skills of an organisation to the user’s', async () => {
  const { copied, isComplete } = await room.skills.importSkills(room.at('sources'), 'merge');
  expect([copied.toSorted(), isComplete]).toEqual([['second', 'style'], true]);
  // The new file replaces the old one, and the notes stay because the source has none.
  expect([room.read('data/SKILLs/style/SKILL.md'), room.read('data/SKILLs/style/notes.txt')]).toEqual(['new', 'own']);
  // Copied skills get enabled, even "style", which was disabled before. The untouched "own" keeps
  // its setting.
  expect(room.store.loadSkillStateMap()).toEqual({
    own: { enabled: false },
    style: { enabled: true },
    second: { enabled: true },
  });
});

test('puts them in place of all others, also after an interrupted start', async () => {
  // Stands for a copy that was cut off. It has to disappear with the other directories and must
  // not show up as a skill.
  room.write('data/SKILLs/second.incoming/SKILL.md', 'half');
  await room.skills.importSkills(room.at('sources'), 'overwrite');
  expect(room.ids().toSorted()).toEqual(['second', 'style']);
  expect(() => room.read('data/SKILLs/style/notes.txt')).toThrow('ENOENT');
  expect(room.store.loadSkillStateMap()).toEqual({ style: { enabled: true }, second: { enabled: true } });
});
