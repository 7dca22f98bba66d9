/*
 * Plays the moments in which an agent needs the user, from questions to commands that want
 * consent, and checks that nothing is lost through reloads, typing or a cut link. The model
 * follows a script: its tool call opens a dialog in the window, the answer goes back to the agent,
 * and the next request to the model shows what was heard. The tests share one room, so drafts,
 * tasks and an open dialog would carry over to the next test.
 */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import { untilDone } from '@support/scriptedModel/untilDone';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { userOf } from '@support/user';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;

beforeAll(async () => {
  room = await TaskRoom.open();
  await room.workbench.agreeToPrivacy();
});
afterAll(() => room.close());

const { see, press, answer } = userOf(() => room.workbench.page);
const hasDialog = () => room.workbench.page.evaluate(() => !!document.querySelector('[role="alertdialog"]'));
const dialogGone = () => until(async () => !(await hasDialog()), 'the end of the dialog');

/** Keys that come with a dialog are dropped, so a user waits too. */
const pressKey = async (key: string) => {
  // The wait must be longer than the time in which a new dialog drops keys.
  await new Promise(resolve => setTimeout(resolve, 450));
  await room.workbench.page.keyboard.press(key as 'Enter');
};

test('questions outlive a reload, and their answers reach the agent', async () => {
  const ask = (question: string, ...labels: string[]) => ({ question, options: labels.map(label => ({ label })) });
  const questions = [ask('Which colour?', 'Red', 'Blue'), ask('Which size?', 'Small', 'Large')];
  room.model.play({ tool: 'AskUserQuestion', input: { questions } }, 'Painted.');
  const id = await room.start('paint the door');
  await see('Which colour?');
  // This key comes too early and must be dropped: if it counted, the answer would be Red and not
  // Blue.
  await room.workbench.page.keyboard.press('1'); // typed on
  await room.workbench.page.reload();
  await see('Which colour?');
  await pressKey('2');
  await see('Which size?');
  await pressKey('1');
  await answer('Answer');
  await dialogGone();
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('Painted.');
  const heard = JSON.stringify(room.model.requests.at(-1)?.body.messages);
  // The messages are JSON text here, so the line break between question and answer appears as a
  // backslash and an n.
  expect(heard).toContain('Which colour?\\nBlue');
  expect(heard).toContain('Which size?\\nSmall');
});

test('what is typed while agents ask arrives whole, and their questions are answered by keyboard', async () => {
  const { page } = room.workbench;
  const { keyboard } = page;
  const text = 'Nothing that is typed while an agent asks something may get lost. '.repeat(3);
  const questions = [{ question: 'Which colour?', options: ['Red', 'Green', 'Blue'].map(label => ({ label })) }];
  /** For how long nothing had been typed when the next dialog came. */
  const pauseBeforeDialog = () =>
    page.evaluate(
      () =>
        new Promise<number>(resolve => {
          let lastKeyAt = 0;
          const note = () => {
            lastKeyAt = performance.now();
          };
          // Listening in the capture phase on the window notes a key before an element of the page
          // can stop it.
          addEventListener('keydown', note, true);
          new MutationObserver((_, observer) => {
            if (!document.querySelector('[role="alertdialog"]')) return;
            observer.disconnect();
            removeEventListener('keydown', note, true);
            resolve(performance.now() - lastKeyAt);
          }).observe(document.body, { childList: true, subtree: true });
        }),
    );
  const typeWhile = async <Result>(begin: () => Promise<Result>) => {
    room.model.play({ tool: 'AskUserQuestion', input: { questions } }, 'Painted.');
    await page.locator('textarea').click();
    // The observer must be in place before the typing starts, so the promise is kept now and
    // awaited afterwards.
    const pause = pauseBeforeDialog();
    await keyboard.type(text.slice(0, 20));
    const id = await begin();
    // The text has 198 characters. The remaining 178, at 20 ms each, take over 3.5 seconds, in
    // which the question can arrive while the user still types.
    await keyboard.type(text.slice(20), { delay: 20 });
    expect(await page.$eval('textarea', field => field.value)).toBe(text);
    // The dialog has to wait for a rest in the typing: 950 would pass, but about 20 would mean
    // that it came between two keys.
    expect(await pause).toBeGreaterThan(900);
    await until(hasDialog, 'the dialog');
    // The 3 chooses Blue and Enter sends it, without the mouse.
    await pressKey('3');
    await keyboard.press('Enter');
    await dialogGone();
    return id;
  };
  await press('New task');
  await page.locator('textarea').fill(''); // what was typed before the reload is back
  const id = await typeWhile(() => room.start('paint the fence'));
  await room.ended(id);
  await page.locator('::-p-text(paint the fence)').click();
  await see('Painted.');
  await typeWhile(() => room.say(id, 'once more'));
  expect((await room.ended(id)).messages.filter(({ content }) => content === 'Painted.')).toHaveLength(2);
});

test('the user sees the command that the agent wants to run, and after a no nothing has changed', async () => {
  // The identity comes with the call, so commits work on a machine where git has none configured.
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=A', '-c', 'user.email=a@b', ...args], { cwd: room.folder }).toString();
  const remote = path.join(path.dirname(room.folder), 'remote.git');
  git('init', '-q', '--bare', remote);
  git('init', '-q');
  fs.mkdirSync(path.join(room.folder, 'build'));
  fs.writeFileSync(path.join(room.folder, 'build/page.html'), 'whole');
  git('add', '.');
  git('commit', '-qm', 'One');
  git('push', '-q', remote, 'HEAD:main');
  const pushed = git('ls-remote', remote);
  // Amending replaces the pushed commit, so a plain push would be refused and the command needs
  // its --force. If it ran, the remote would point to another commit than `pushed`.
  git('commit', '-q', '--amend', '-m', 'Another');

  const command = `rm -rf build && git push --force ${remote} HEAD:main`;
  const options = [{ label: 'Run it' }, { label: 'Leave it' }];
  // The second step depends on what the model hears. With "Leave it" it ends the task, and with
  // another answer it runs the command, so a lost refusal would show in the folder and the remote.
  room.model.play(
    { tool: 'AskUserQuestion', input: { questions: [{ question: 'Publish afresh?', options }], command } },
    ({ body }) =>
      JSON.stringify(body.messages).includes('Publish afresh?\\nLeave it')
        ? 'I left it.'
        : { tool: 'exec', input: { command } },
  );
  const id = await room.start('tidy up');
  await see(command);
  await see('Deletes whole folders');
  await answer('Leave it');
  await dialogGone();
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('I left it.');
  expect(fs.readFileSync(path.join(room.folder, 'build/page.html'), 'utf8')).toBe('whole');
  expect(git('ls-remote', remote)).toBe(pushed);
});

test('a refused command is not run, whatever happens to the window meanwhile', async () => {
  room.askBeforeCommands();
  const kept = path.join(room.folder, 'kept.txt');
  fs.writeFileSync(kept, '');

  room.model.play({ tool: 'exec', input: { command: 'rm kept.txt' } }, 'It stays.');
  const id = await room.start('delete the file');
  await see('rm kept.txt');
  await pressKey('Escape'); // puts it aside
  await dialogGone();
  // Putting the dialog aside is no answer, so the request is still open after the reload and comes
  // back.
  await room.workbench.page.reload();
  await see('rm kept.txt');
  await answer('Deny');
  await dialogGone();
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('It stays.');
  expect(fs.existsSync(kept)).toBe(true);
});

test('an answer is complete although the link was cut in the middle of it', async () => {
  const { page } = room.workbench;
  const words = Array.from({ length: 60 }, (_, index) => `word${index}`).join(' ');
  const cut = untilDone();
  // `cut` stands between the two texts and holds the model there until the test calls `done`.
  room.model.play([{ text: `${words} `, pieces: 30 }, cut, { text: 'The end.' }]);
  const id = await room.start('talk');
  await page.locator('::-p-text(talk)').click();
  // word59 is the last of the 60 words, so the first text has arrived before the link is cut.
  await see('word59');
  await page.evaluate(async () => {
    const { send } = WebSocket.prototype;
    const socket = await new Promise<WebSocket>(resolve => {
      // Wrapping `send` is a way to get hold of the page's own socket: the call to the store makes
      // the page send, and the socket is then `this`. The message still goes out, and the old
      // `send` is back before the socket closes.
      WebSocket.prototype.send = function (data) {
        resolve(this);
        send.call(this, data);
      };
      window.desktopBridge.store.get('any');
    });
    WebSocket.prototype.send = send;
    socket.close();
  });
  // The model goes on after the socket was closed, so the end has to arrive over a new link.
  cut.done();
  await see('The end.');
  await room.ended(id);
  const shown = await page.evaluate(() => document.querySelector('main')!.textContent);
  // A split gives one piece more than there are matches, so 2 means that the text is there once.
  // Text repeated after the cut would give 3.
  expect(shown.split('word7 ').length).toBe(2);
  expect(shown.split('The end.').length).toBe(2);
});
