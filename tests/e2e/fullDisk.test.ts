/*
 * Runs the program on a small disk of its own, fills that disk at awkward moments and checks that
 * nothing is lost and that the failure is told. The first test opens the room that the two others
 * go on using, so the tests depend on their order. In each of them fillDisk takes the space and
 * the function it returns gives it back. Where no disk can be mounted, the tests are skipped.
 */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { chooseLastFile } from '@support/fileDialog';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { afterAll, expect, test } from 'vitest';

/** A disk of its own for the program. Only root may mount one. */
function mountSmallDisk(): string | undefined {
  const disk = fs.mkdtempSync(path.join(os.tmpdir(), 'disk-'));
  try {
    // The size limit makes the disk quick to fill, and keeps the filling away from the disk of the
    // machine.
    execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=100m', 'tmpfs', disk], { stdio: 'ignore' });
    return disk;
  } catch {
    return undefined;
  }
}

/**
 * Mounting happens while the module loads, because skipIf needs the result when the tests are
 * declared, before a hook could run.
 */
const disk = mountSmallDisk();
if (!disk) console.warn('Passed over the test with a full disk: no disk could be mounted.');

/**
 * Without a disk this path is merely computed, as the tests that use it are skipped.
 */
const home = path.join(disk ?? os.tmpdir(), 'home');
let room: TaskRoom | undefined;
// The room is closed before its disk goes. A lazy unmount detaches the disk even if something
// still holds a file on it, and rmdirSync then finds the bare mount point empty.
afterAll(async () => {
  await room?.close();
  if (!disk) return;
  execFileSync('umount', ['--lazy', disk]);
  fs.rmdirSync(disk);
});

/** Returns what makes room again. */
function fillDisk(): () => void {
  const ballast = path.join(disk!, 'ballast');
  const file = fs.openSync(ballast, 'w');
  // Writing goes on in one size until it throws, then in the next smaller one: 1 MiB, 4 KiB, one
  // byte. With 2 MiB and 5 KiB free, the large blocks alone could leave a gap in which a small
  // file still fits. The empty catch is the way out of the endless loop.
  for (const size of [1 << 20, 1 << 12, 1]) {
    try {
      for (;;) fs.writeSync(file, Buffer.alloc(size));
    } catch {}
  }
  fs.closeSync(file);
  return () => fs.rmSync(ballast);
}

test.skipIf(!disk)('a task that ends on a full disk says so once, and is at rest when there is room', async () => {
  fs.mkdirSync(home);
  room = await TaskRoom.open({ userData: path.join(disk!, 'data'), env: { HOME: home } });
  const { page } = room.workbench;
  // Thirty paragraphs of some 360 characters, sent with 100 ms between them, take about three
  // seconds. That leaves time to fill the disk while the answer is still coming.
  const answer = Array.from({ length: 30 }, (_, number) => `${number}. ${'Many words. '.repeat(30)}`);
  room.model.play(
    answer.flatMap(text => [{ text }, { pause: 100 }]),
    'Here I am.',
  );
  const id = await room.start('Write much');
  await room.message(id, ({ content }) => content.includes('3. '));
  await page.evaluate(() => {
    const failures: string[] = [];
    // The errors are gathered on window so that later evaluate calls can read them, and can see
    // how many there were.
    Object.assign(window, { failures });
    window.desktopBridge.cowork.onStreamError(({ error }) => failures.push(error));
  });
  const failures = () => page.evaluate(() => (window as unknown as { failures: string[] }).failures);
  const makeRoom = fillDisk();
  await until(async () => (await failures()).length > 0, 'the failure', 20_000);
  expect((await room.session(id)).status).toBe('error');
  makeRoom();

  // The last paragraph ends with a space, so the text is trimmed before it is compared with the
  // stored message.
  const whole = answer.join('').trim();
  await room.message(id, ({ content }) => content === whole, 'the whole answer');
  expect((await room.session(id)).messages.at(-1)?.content).toBe(whole);
  // The list must hold exactly one error, however many writes have failed in the meantime.
  expect(await failures()).toEqual([expect.stringContaining('The disk is full')]);
  await room.say(id, 'Go on');
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('Here I am.');
});

test.skipIf(!disk)('what agents know is read on a full disk, and survives the attempt to change it', async () => {
  const { page } = room!.workbench;
  const workspace = path.join(room!.stateDir, 'workspace-main');
  const memory = path.join(workspace, 'MEMORY.md');
  const user = path.join(workspace, 'USER.md');
  fs.writeFileSync(memory, '- Likes tea\n');
  fs.writeFileSync(user, 'A chemist.\n');
  const makeRoom = fillDisk();
  const add = () => page.evaluate(() => window.desktopBridge.cowork.createMemoryEntry({ text: 'Likes cake' }));
  const list = await page.evaluate(() => window.desktopBridge.cowork.listMemoryEntries({}));
  expect(list).toMatchObject({ success: true, entries: [{ text: 'Likes tea' }] });
  expect(await add()).toMatchObject({ success: false });
  const written = await page.evaluate(() => window.desktopBridge.cowork.writeBootstrapFile('USER.md', 'A physicist.'));
  expect(written).toMatchObject({ success: false });
  // Both files are read while the disk is still full, so a write that empties a file before it
  // fails would show here.
  expect([memory, user].map(file => fs.readFileSync(file, 'utf8'))).toEqual(['- Likes tea\n', 'A chemist.\n']);
  makeRoom();
  expect(await add()).toMatchObject({ success: true });
  expect(fs.readFileSync(`${memory}.bak`, 'utf8')).toBe('- Likes tea\n');
});

test.skipIf(!disk)('a backup and a restore that find no room change nothing, and say why', async () => {
  const { page } = room!.workbench;
  const ask = (request: 'backup' | 'restore') =>
    page.evaluate(name => window.desktopBridge.openclaw.dataMigration[name](), request);
  const backUp = async () => {
    // The call stays pending while the dialog is open, so it must not be awaited before the name
    // is typed and confirmed.
    const answer = ask('backup');
    await page.locator('::-p-aria(File name[role="textbox"])').fill('mine');
    await page.keyboard.press('Enter');
    return answer;
  };
  const archive = path.join(home, 'mine.tar.gz');
  expect(await backUp()).toMatchObject({ success: true, path: archive });
  const before = fs.readFileSync(archive);
  const makeRoom = fillDisk();
  // The same name is given again, which brings up the question about replacing. The promise is
  // kept and awaited after the click.
  const again = backUp();
  await page.locator('::-p-aria(Replace[role="button"])').click();
  expect(await again).toMatchObject({ success: false, error: expect.stringContaining('The disk is full') });
  expect(fs.readFileSync(archive).equals(before)).toBe(true);

  const restore = ask('restore');
  await chooseLastFile(page);
  const error = expect.stringContaining('The disk is too full');
  expect(await restore).toEqual({ success: false, scheduledRestart: false, error });
  makeRoom();
  // One more turn shows that the refused restore has left the program working.
  room!.model.play('I am still here.');
  expect((await room!.ended(await room!.start('Hello?'))).messages.at(-1)?.content).toBe('I am still here.');
});
