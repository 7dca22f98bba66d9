/*
 * Checks two kinds of tidying in one shared room: deleting the temporary files of a task, and
 * replacing an old memory index at a start. The first test holds a model answer back to compare a
 * running task with an ended one. The second writes into the index database itself and restarts
 * the program.
 */
import fs from 'node:fs';
import path from 'node:path';
import { TaskRoom } from '@support/taskRoom';
import Database from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;
beforeAll(async () => {
  room = await TaskRoom.open();
});
afterAll(() => room.close());

const cowork = {
  usage: () => room.workbench.page.evaluate(() => window.desktopBridge.cowork.getTempStorageUsage()),
  clean: () =>
    room.workbench.page.evaluate(cwd => window.desktopBridge.cowork.cleanTempStorage({ cwds: [cwd] }), room.folder),
};

test('temporary files of a task can be deleted once it has ended', async () => {
  const scratch = path.join(room.folder, '.virari-dazi');
  fs.mkdirSync(scratch);
  fs.writeFileSync(path.join(scratch, 'notes.txt'), 'four');
  let answer = (_text: string) => {};
  // The reply is a promise whose resolver replaces answer, so the task runs until answer is
  // called. That works only after the request has arrived, which is why asked is awaited first;
  // before that, answer does nothing.
  room.model.play(() => new Promise(resolve => (answer = resolve)));
  const asked = room.model.requested(room.model.requests.length + 1);
  const id = await room.start('Work');
  expect(await cowork.usage()).toMatchObject({ success: true, dirs: [{ isActive: true, cleanableFiles: 0 }] });
  expect(await cowork.clean()).toMatchObject({ success: true, deletedFiles: 0 });
  await asked;
  answer('Done.');
  await room.ended(id);
  // Four bytes are the length of the word in notes.txt.
  expect(await cowork.usage()).toMatchObject({ success: true, cleanableBytes: 4 });
  expect(await cowork.clean()).toMatchObject({ success: true, deletedFiles: 1, freedBytes: 4 });
  expect(fs.readdirSync(scratch)).toEqual(['.gitignore']);
});

test('an index made with embeddings is rebuilt at the next start', async () => {
  const file = path.join(room.stateDir, 'memory/main.sqlite');
  fs.mkdirSync(path.dirname(file), { recursive: true });
  const db = new Database(file);
  // These statements work whether or not the table and the row are there already.
  db.exec('CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT)');
  db.prepare('INSERT OR REPLACE INTO meta VALUES (?, ?)').run('memory_index_meta_v1', '{"provider":"openai"}');
  db.close();
  await room.workbench.restart();
  await room.engineRuns();
  const rebuilt = new Database(file, { readonly: true });
  expect(rebuilt.prepare("SELECT value FROM meta WHERE key = 'memory_index_meta_v1'").pluck().get()).toContain(
    'fts-only',
  );
  rebuilt.close();
});
