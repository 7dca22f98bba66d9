/*
 * Backs up and restores the user's data through the settings, and checks what comes back, what is
 * left out and what happens on interruption. Each test opens rooms of its own, one for each
 * computer it needs. The path is the same throughout: open the engine settings, write an archive
 * into the home folder, choose it there again, and wait for the relaunch or for a message.
 * Afterwards a further task often shows that the program still works, not only that its files are
 * there.
 */
import { randomBytes } from 'node:crypto';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { gunzipSync } from 'node:zlib';
import { chooseLastFile } from '@support/fileDialog';
import { arrowTo, hasFocus, tabTo } from '@support/keyboard';
import { startKeyStore } from '@support/keyStore';
import { needPrograms } from '@support/system';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import type { Workbench, WorkbenchOptions } from '@support/workbench';
import { expect, onTestFinished, test } from 'vitest';

/**
 * Registers the closing itself, so a test may open several rooms and need not clean up, even when
 * it fails.
 */
async function openRoom(options?: WorkbenchOptions): Promise<TaskRoom> {
  const room = await TaskRoom.open(options);
  onTestFinished(() => room.close());
  await room.workbench.agreeToPrivacy();
  return room;
}

/**
 * The home folder lies beside the user data folder, within the same parent.
 */
const homeOf = ({ userData }: Workbench) => path.join(path.dirname(userData), 'home');
const see = ({ page }: Workbench, text: string) => page.locator(`::-p-text(${text})`).wait();

/** The settings are used by keyboard alone. */
async function press({ page }: Workbench, name: string): Promise<void> {
  await tabTo(page, name);
  await page.keyboard.press('Enter');
}

async function openEngineSettings(workbench: Workbench): Promise<void> {
  await press(workbench, 'Settings');
  await hasFocus(workbench.page, 'General');
  await arrowTo(workbench.page, 'Agent engine', 'ArrowDown');
}

/** Gives a backup or a restore something to do for some seconds. */
function writeLargeFiles({ userData }: Workbench): void {
  const folder = path.join(userData, 'openclaw/state/files');
  // Without the recursive option this throws if the folder exists or its parent does not, so call
  // it once for each workbench.
  fs.mkdirSync(folder);
  // One file has 1 << 20 bytes, so a hundred make 100 MiB. Random bytes hardly compress, which
  // keeps the archive large and its writing slow enough to be interrupted.
  for (let number = 0; number < 100; number++) fs.writeFileSync(path.join(folder, `${number}`), randomBytes(1 << 20));
}

/** Returns the path of the archive. */
async function backUp(workbench: Workbench): Promise<string> {
  await openEngineSettings(workbench);
  await press(workbench, 'Back up…');
  // Only the bare name is entered; the program adds ".tar.gz", as the returned path shows. The
  // name is not ASCII, so such names are covered as well.
  await workbench.page.locator('::-p-aria(File name[role="textbox"])').fill('备份');
  await workbench.page.keyboard.press('Enter');
  await see(workbench, 'The backup is done');
  return path.join(homeOf(workbench), '备份.tar.gz');
}

/** Restores the only backup in the user's home folder. The settings are open. */
async function restore(workbench: Workbench): Promise<void> {
  // Comes back once the file is chosen, not once the data is restored. Callers wait for what they
  // expect: the relaunch, an error message or the sign of a running restore.
  await press(workbench, 'Restore…');
  await press(workbench, 'Choose a backup…');
  await chooseLastFile(workbench.page);
}

test('what changed since a backup is as before once the backup is restored', async () => {
  const room = await openRoom();
  const { workbench } = room;
  room.model.play('The first answer.');
  const id = await room.start('The first task');
  await room.ended(id);
  // The mask removes the file type and keeps the permission bits. 0o600 means that only the owner
  // may read and write the archive.
  expect(fs.statSync(await backUp(workbench)).mode & 0o777).toBe(0o600);

  // With the session deleted, its messages can only come back from the archive.
  await workbench.page.evaluate(session => window.desktopBridge.cowork.deleteSession(session), id);
  await restore(workbench);
  await workbench.relaunched();
  await see(workbench, 'Your data is back');
  await workbench.page.keyboard.press('Enter');
  await room.engineRuns();
  const session = await room.session(id);
  expect(session.messages.map(({ content }) => content)).toEqual(['The first task', 'The first answer.']);
  room.model.play('The second answer.');
  await room.say(id, 'Go on');
  // A further answer in the restored session shows that the engine can continue it, beyond its
  // messages being listed.
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('The second answer.');
});

test('another computer gets everything but keys and sign-ins, and works once its user has entered a key', async context => {
  needPrograms(context, 'dbus-daemon', 'gnome-keyring-daemon');
  // Two separate key stores stand for two computers: what the old one holds is not at hand on the
  // new one.
  const [oldStore, newStore] = [await startKeyStore(), await startKeyStore()];
  onTestFinished(() => oldStore.close());
  onTestFinished(() => newStore.close());

  const old = await openRoom({ env: oldStore.env });
  old.model.play('The first answer.');
  const id = await old.start('The first task');
  await old.ended(id);
  await old.workbench.page.evaluate(() => window.desktopBridge.agents.create({ name: 'Chemist', icon: '🧪' }));
  // This password belongs to the settings of a skill and is expected on the new computer, unlike
  // the model key and the sign-ins.
  const mail = { IMAP_HOST: 'imap.example.org', IMAP_PASS: 'of the mail account' };
  await old.workbench.page.evaluate(config => window.desktopBridge.skills.setConfig('imap-smtp-email', config), mail);
  // The first two files must arrive on the new computer. The last two hold a sign-in, whose text
  // must not occur in the archive.
  const files = {
    'openclaw/state/workspace-main/MEMORY.md': '- Likes tea\n',
    'SKILLs/mine/SKILL.md': '---\nname: mine\ndescription: Mine\n---\n',
    'codex/auth.json': '{"refresh_token":"renewal-of-the-user"}',
    'openclaw/state/auth-profiles.json': '{"xai":{"refresh":"renewal-of-the-user"}}',
  };
  for (const [name, text] of Object.entries(files)) {
    fs.mkdirSync(path.dirname(path.join(old.workbench.userData, name)), { recursive: true });
    fs.writeFileSync(path.join(old.workbench.userData, name), text);
  }
  const archive = await backUp(old.workbench);
  // Unpacked from gzip, the archive holds the texts of its files as plain bytes, so a simple
  // search finds them.
  const content = gunzipSync(fs.readFileSync(archive));
  // Shows that the search works at all, before the absence of secrets is taken as a result.
  expect(content.includes('Likes tea')).toBe(true);
  for (const secret of ['sk-for-tests', 'renewal-of-the-user']) expect(content.includes(secret), secret).toBe(false);

  const room = await openRoom({ env: newStore.env });
  const { workbench } = room;
  // The restore chooses from the home folder, so the archive has to lie there. Its new name shows
  // that the name given at the backup does not matter.
  fs.copyFileSync(archive, path.join(homeOf(workbench), 'from the old computer.tar.gz'));
  await openEngineSettings(workbench);
  await restore(workbench);
  await workbench.relaunched();
  await see(workbench, 'enter the keys of your model providers again');
  await workbench.page.keyboard.press('Enter');
  expect((await room.session(id)).messages).toHaveLength(2);
  const agents = await workbench.page.evaluate(() => window.desktopBridge.agents.list());
  expect(JSON.stringify(agents)).toContain('Chemist');
  const mailSettings = () => window.desktopBridge.skills.getConfig('imap-smtp-email');
  expect(await workbench.page.evaluate(mailSettings)).toMatchObject({ config: mail });
  const restored = (name: string) => fs.readFileSync(path.join(workbench.userData, name), 'utf8');
  expect(restored('openclaw/state/workspace-main/MEMORY.md')).toContain('Likes tea');
  expect(restored('SKILLs/mine/SKILL.md')).toContain('Mine');

  const config = await workbench.page.evaluate(() => window.desktopBridge.store.get('app_config'));
  // The provider comes over enabled but without its key. The model must therefore be connected
  // again before the session can go on.
  expect(config).toMatchObject({ providers: { custom_0: { enabled: true, apiKey: '' } } });
  await room.connectModel(room.model.url);
  await room.engineRuns();
  room.model.play('The second answer.');
  await room.say(id, 'Go on');
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('The second answer.');
});

test('a backup waits for the end of tasks, and leaves nothing behind when the program is quit', async () => {
  const room = await openRoom();
  const { workbench } = room;
  const begin = async () => {
    await press(workbench, 'Back up…');
    await workbench.page.locator('::-p-aria(File name[role="textbox"])').fill('mine');
  };
  room.model.play({ tool: 'exec', input: { command: 'sleep 60' } });
  const id = await room.start('Wait a minute');
  // Waits until the agent has called its tool, so that the task is surely in progress when the
  // backup is asked for.
  await room.message(id, ({ type }) => type === 'tool_use');
  await openEngineSettings(workbench);
  await begin();
  await workbench.page.keyboard.press('Enter');
  await see(workbench, 'Tasks are still running');
  await room.stop(id);
  await room.ended(id);

  // A file dialog that is left with Escape must not stand in the way of the next attempt.
  await begin();
  await workbench.page.keyboard.press('Escape');
  writeLargeFiles(workbench);
  await begin();
  await workbench.page.keyboard.press('Enter');
  // Looks in both the temporary and the home folder. The process id in the name keeps out what
  // other instances running at the same time have left there.
  const leftovers = () =>
    [os.tmpdir(), homeOf(workbench)].flatMap(folder =>
      fs.readdirSync(folder).filter(name => name.startsWith(`crubelai-data-migration-${workbench.pid}-`)),
    );
  // The archive must have been begun before the program is stopped, or the empty lists below would
  // prove nothing.
  await until(() => leftovers().some(name => name.endsWith('.tar.gz')), 'the beginning of the archive');
  expect(await workbench.stop()).toBe(0);
  expect(leftovers()).toEqual([]);
  expect(fs.readdirSync(homeOf(workbench)).filter(name => name.endsWith('.gz'))).toEqual([]);
  await workbench.start();
});

test('a damaged backup is refused before a window closes', async () => {
  const room = await openRoom();
  const { workbench } = room;
  const archive = await backUp(workbench);
  // A gzip file ends with a checksum and a length. Cutting 100 bytes removes both and some of the
  // data before them, while the beginning stays readable.
  fs.truncateSync(archive, fs.statSync(archive).size - 100);
  await restore(workbench);
  await see(workbench, 'The file is incomplete or damaged');
  expect(fs.readdirSync(os.tmpdir()).filter(name => name.includes(`data-migration-inspect-${workbench.pid}-`))).toEqual(
    [],
  );
  // The refusal must leave the running program untouched, so a task is run without a restart.
  room.model.play('I am still here.');
  expect((await room.ended(await room.start('Hello?'))).messages.at(-1)?.content).toBe('I am still here.');
});

test('a restore goes on when the program is started again, and one that is killed leaves all as it was', async () => {
  const room = await openRoom();
  const { workbench } = room;
  // The order matters: this backup is older than the task and the large files. A restore that had
  // taken effect would remove them, so their presence at the end shows that the old state was
  // kept.
  await backUp(workbench);
  room.model.play('I am new.');
  const id = await room.start('Hello');
  await room.ended(id);
  writeLargeFiles(workbench);
  await restore(workbench);
  // The presence of this entry tells that the restore has begun; only then do the second start and
  // the kill test what they are meant to.
  await until(() => fs.existsSync(path.join(workbench.userData, '.restore')), 'the restore');
  // The second process gives way and ends without an error, while the first one carries on with
  // the restore.
  expect(await workbench.startAgain()).toMatchObject({ code: 0, output: expect.stringContaining('Already running') });
  expect(workbench.log()).toContain('ignored second-instance activation while restore is in progress');

  await workbench.kill();
  await workbench.start();
  await see(workbench, 'The restore was interrupted');
  // Two messages, the prompt and its answer, and below all 100 files: the state from before the
  // restore.
  expect((await room.session(id)).messages).toHaveLength(2);
  expect(fs.readdirSync(path.join(workbench.userData, 'openclaw/state/files'))).toHaveLength(100);
});
