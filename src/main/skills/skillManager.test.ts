/*
 * Checks the skill manager on real folders: which file events become announcements, how listeners
 * are called, and which skills may be deleted. `room.changes` gives the number of announcements so
 * far, so the tests compare totals and not single events.
 */
import fs from 'node:fs';
import { createSkillRoom } from '@support/skillRoom';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

let room: ReturnType<typeof createSkillRoom>;
beforeEach(() => {
  room = createSkillRoom();
});
afterEach(() => room.close());

test('announces a skill that the agent writes, and later changes of it, once each', async () => {
  room.skills.startWatching();
  fs.mkdirSync(room.at('data/SKILLs/notes'));
  // The folder has to be announced by itself first. Otherwise its event could merge with those of
  // the files below.
  await expect.poll(room.changes).toBe(1);
  // The folder was there before the file that makes it a skill.
  room.write('data/SKILLs/notes/SKILL.md', 'a');
  // Two writes in quick succession add one announcement, from 1 to 2.
  room.write('data/SKILLs/notes/SKILL.md', 'b');
  await expect.poll(room.changes).toBe(2);
  room.write('data/SKILLs/notes/data.txt', 'x');
  room.write('data/SKILLs/.hidden', 'x');
  room.write('data/SKILLs/notes/SKILL.md', 'c');
  await expect.poll(room.changes).toBe(3);
});

test('a listener that fails does not keep the others from hearing of a change', () => {
  const heard = vi.fn();
  room.skills.onSkillsChanged(() => {
    throw new Error('no');
  });
  const off = room.skills.onSkillsChanged(heard);
  room.skills.notifySkillsChanged();
  off();
  room.skills.notifySkillsChanged();
  expect([room.changes(), heard.mock.calls.length]).toEqual([2, 1]);
});

test('deletes what the user has installed, and nothing else', async () => {
  const remove = (id: string) => room.skills.deleteSkill(id);
  room.write('data/SKILLs/own/SKILL.md', 'x');
  room.write('data/SKILLs/built-in/SKILL.md', 'x');
  room.write('bundled/built-in/SKILL.md', 'x');
  room.skills.setSkillEnabled('own', false);
  for (const id of ['', '.', 'a/b', '../home']) await expect(remove(id)).rejects.toThrow('Invalid skill id');
  // This id gets past the check of its form and is stopped by the check of the resulting path.
  await expect(remove('..')).rejects.toThrow('Invalid target path');
  await expect(remove('built-in')).rejects.toThrow('Built-in skills cannot be deleted');
  // Not awaited, so that the second call meets a deletion that is still under way.
  const first = remove('own');
  await expect(remove('own')).rejects.toThrow('already being deleted');
  expect(await first).toMatchObject([{ id: 'built-in' }]);
  // The stored off switch of `own` is gone as well, so a later skill of that name would not
  // inherit it.
  expect(room.store.loadSkillStateMap()).toEqual({});
  expect(await remove('own')).toHaveLength(1);
});
