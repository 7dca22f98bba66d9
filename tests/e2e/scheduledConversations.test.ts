/*
 * Follows one scheduled task whose runs are all written into the same conversation, through a
 * closed window, a restart, messages typed in between and two crashes. The tests depend on their
 * order: they share `taskId` and a list of messages that grows, and each comparison starts where
 * the test before it stopped. Replies are queued on the scripted model before a run begins, and a
 * reply held open by `untilDone` gives the test time to act in the middle of it.
 */
import type { CoworkSession } from '@shared/cowork/records';
import { untilDone } from '@support/scriptedModel/untilDone';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { userOf } from '@support/user';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;
let taskId: string;

/**
 * Looked up on each use, since the workbench is restarted and killed here and a page kept from
 * before would belong to a window that is gone.
 */
const page = () => room.workbench.page;
const { see, press, openTask, send, key } = userOf(page);

/**
 * Resolves with the id of the new task. A refusal is thrown with the program's own message, so it
 * shows up here and not as a timeout further on.
 */
async function createTask(name: string, message: string, at: number): Promise<string> {
  const answer = await page().evaluate(value => window.desktopBridge.scheduledTasks.create(value), {
    name,
    description: '',
    enabled: true,
    schedule: { kind: 'at' as const, at: new Date(at).toISOString() },
    sessionTarget: 'isolated' as const,
    wakeMode: 'now' as const,
    payload: { kind: 'agentTurn' as const, message },
  });
  if (!answer.success) throw new Error(answer.error);
  return answer.task.id;
}
const runNow = () => page().evaluate(id => window.desktopBridge.scheduledTasks.runManually(id), taskId);
const sessions = () =>
  page().evaluate(async () => {
    const answer = await window.desktopBridge.cowork.listSessions({});
    // A failed answer counts as no conversations, which lets the polling callers simply try again.
    return answer.success ? answer.sessions : [];
  });
const conversation = () =>
  until(async () => (await sessions()).find(({ title }) => title === '[Scheduled] Tea'), 'the conversation');
const texts = ({ messages }: CoworkSession) => messages.map(({ content }) => content);
/** The conversation once it has so many messages and rests. */
const settled = async (count: number) => {
  const { id } = await conversation();
  return until(async () => {
    const session = await room.session(id);
    // Yields the session itself once both conditions hold, and `until` hands it on. Without the
    // look at the status, an answer still being written could be returned half done. `count` is a
    // lower limit; the callers compare the exact texts.
    return session.status !== 'running' && session.messages.length >= count && session;
  }, `${count} messages`);
};

beforeAll(async () => {
  room = await TaskRoom.open();
  await room.workbench.agreeToPrivacy();
});
afterAll(() => room.close());

test('a task runs with the window closed, and its conversation goes on after a restart', async () => {
  const closed = untilDone();
  room.model.play([{ text: 'Tea ' }, closed, { text: 'is ready.' }]);
  // Due in three seconds, this run is started by the schedule. The later runs are started by hand
  // through `runNow`.
  taskId = await createTask('Tea', 'Make tea.', Date.now() + 3_000);
  await openTask('[Scheduled] Tea');
  await see('Make tea.');
  // The page may vanish before it can reply to its own closing, so a failure of this call is
  // ignored. The log line awaited next shows that the window was hidden.
  await (await page().createCDPSession()).send('Page.close').catch(() => {});
  await until(() => room.workbench.log().includes('hiding main window for close'), 'the hidden window');
  closed.done();
  expect(texts(await settled(2))).toEqual(['Make tea.', 'Tea is ready.']);

  await room.workbench.restart();
  // After the restart the engine needs time to come up, and the run has to wait for it.
  await room.engineRuns();
  room.model.play('More tea.');
  await runNow();
  expect(texts(await settled(4))).toEqual(['Make tea.', 'Tea is ready.', 'Make tea.', 'More tea.']);
  // Both runs, before and after the restart, went into one conversation.
  expect(await sessions()).toHaveLength(1);
  await openTask('[Scheduled] Tea');
  await see('More tea.');
});

test('what is typed during a run is answered after it, and a run during an answer comes after that', async () => {
  // Requests are counted from here: `asked + 1` is the run, `asked + 2` the answer to the typed
  // question.
  const asked = room.model.requests.length;
  const typed = untilDone();
  room.model.play([{ text: 'Green ' }, typed, { text: 'tea.' }], 'Because you like it.');
  await runNow();
  await see('Green');
  await send('Why green?');
  typed.done();
  await see('Because you like it.');
  const { body } = await room.model.requested(asked + 2);
  // The question must reach the model together with what the run has just said, or "Why green?"
  // would make no sense to it.
  expect(JSON.stringify(body.messages)).toContain('Assistant: Green tea.');
  // Four messages are left from the first test; the run and the question add two each, which makes
  // eight.
  expect(texts(await settled(8)).slice(4)).toEqual(['Make tea.', 'Green tea.', 'Why green?', 'Because you like it.']);

  const begun = untilDone();
  room.model.play([{ text: 'One, ' }, begun, { text: 'two.' }], 'Black tea.');
  await send('Count.');
  await see('One,');
  // The other way round: the run is started while an answer to the user is held open, and its
  // messages must come after that answer.
  await runNow();
  begun.done();
  await see('Black tea.');
  expect(texts(await settled(12)).slice(8)).toEqual(['Count.', 'One, two.', 'Make tea.', 'Black tea.']);
});

test('a run that a crash interrupts says so, is not repeated, and the next one works', async () => {
  // One text for each run, the newest first: its error if it has one, otherwise its summary.
  const runs = () =>
    page().evaluate(async id => {
      const answer = await window.desktopBridge.scheduledTasks.listRuns(id);
      return answer.success ? answer.runs.map(({ error, summary }) => error ?? summary) : [];
    }, taskId);
  const asked = room.model.requests.length;
  // Nobody calls `done()` on the first two replies, so only a crash can end those runs. The third
  // reply is kept for the run at the very end.
  room.model.play([{ text: 'Half ' }, untilDone()], [{ text: 'A third ' }, untilDone()], 'Whole.');
  await runNow();
  await see('Half');
  // Only the gateway dies here. The workbench lives on and has to notice the loss and record it.
  process.kill(room.gatewayPids[0]!, 'SIGKILL');
  await until(async () => (await runs())[0]?.startsWith('The program ended'), 'the interrupted run', 30_000);
  await see('The program ended during the run');

  await runNow();
  await see('A third');
  await room.workbench.kill();
  // The old gateway must be gone before the program starts again, or it would be mistaken for the
  // new one.
  await until(() => room.gatewayPids.length === 0, 'the gateway to end');
  await room.workbench.start();
  await room.engineRuns();
  await until(async () => (await runs()).filter(text => text?.startsWith('The program ended')).length === 2, 'both');
  // Two runs made two requests. A third would mean that an interrupted run had been repeated after
  // the restart.
  expect(room.model.requests).toHaveLength(asked + 2);
  await press('Scheduled tasks');
  await page().locator('h3 ::-p-text(Tea)').click();
  await page().locator('li ::-p-text(The program ended)').click();
  await see('The program ended during the run', '[role=dialog] [role=alert]');
  await see('A third', '[role=dialog]');
  await key('Escape');
  await openTask('[Scheduled] Tea');
  await see('A third');
  const { messages } = await until(async () => {
    const session = await room.session((await conversation()).id);
    return session.messages.at(-1)?.type === 'system' && session;
  }, 'the notice');
  // One notice for each of the two interruptions.
  expect(messages.filter(({ type }) => type === 'system')).toHaveLength(2);
  await runNow();
  await see('Whole.');
});
