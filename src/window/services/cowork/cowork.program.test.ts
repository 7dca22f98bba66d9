/*
 * Runs the cowork service in the page of a TaskRoom and compares what its store holds with what
 * the room keeps and what its scripted model was asked. One room serves all tests; the service is
 * bundled into the page once before them and again after a reload. A test scripts the model's
 * answers first, drives the service through page.evaluate and then polls the store until the turn
 * is over. Since the room is shared, requests are counted from a number taken at the start of the
 * test.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import type { coworkSlice } from '@window/state/cowork';
import type { store } from '@window/state/store';
import { build } from 'esbuild';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { coworkService } from '.';

interface Tested {
  service: typeof coworkService;
  store: typeof store;
  actions: typeof coworkSlice.actions;
}

declare global {
  // Only var declares a property of globalThis, which is where the bundle puts the object.
  var tested: Tested;
}

let room: TaskRoom;

beforeAll(async () => {
  room = await TaskRoom.open();
  await putServiceInPage();
});
afterAll(() => room.close());

/** A service and a state of its own, beside those of the page's screens. */
async function putServiceInPage(): Promise<void> {
  // The paths are resolved from the working directory, so the tests have to be started in the
  // project's root.
  const contents = `
    import { coworkService as service } from './src/window/services/cowork';
    import { coworkSlice } from './src/window/state/cowork';
    import { store } from './src/window/state/store';
    globalThis.tested = { service, store, actions: coworkSlice.actions };`;
  // The page cannot load TypeScript modules by these paths. An iife bundle kept in memory is a
  // plain script that evaluate can run as text.
  const { outputFiles } = await build({
    stdin: { contents, resolveDir: process.cwd() },
    bundle: true,
    write: false,
    format: 'iife',
    target: 'chrome120',
    logLevel: 'error',
  });
  await room.workbench.page.evaluate(outputFiles[0]!.text);
  await room.workbench.page.evaluate(() => tested.service.init());
}

/**
 * The function runs in the page and sees no variables of this file, so the request is passed as an
 * argument. A refused start has no session and fails right here.
 */
const start = (prompt: string) =>
  room.workbench.page.evaluate(async request => (await tested.service.startSession(request)).session!.id, {
    prompt,
    cwd: room.folder,
  });

const state = () => room.workbench.page.evaluate(() => tested.store.getState().cowork);

/** The open session as the window has it, once nothing runs in it any more. */
function ended() {
  const look = async () => {
    const { currentSession, isStreaming, pendingSteers } = await state();
    // A queued follow-up still has its own turn to come, so the pause between two turns must not
    // pass for the end.
    const waits = Object.values(pendingSteers).some(queue => queue.length > 0);
    // Without an open session this yields null, which is as falsy as the other results that mean
    // not yet.
    return currentSession?.status !== 'running' && !isStreaming && !waits && currentSession!;
  };
  return until(look, 'the end of the turn');
}

/**
 * Compares only these three fields and leaves out others, such as the timestamp.
 */
const wordsOf = (messages: CoworkMessage[]) => messages.map(({ id, type, content }) => ({ id, type, content }));

test('what a window hears of a turn is what the main process keeps of it', async () => {
  room.model.play(
    [{ thinking: 'One file.' }, { tool: 'write', input: { path: 'a.md', content: 'hello' } }],
    [{ text: 'The file is written, and this answer comes in many small pieces.', pieces: 12 }],
  );
  const id = await start('write a.md');
  const session = await ended();
  expect(session).toMatchObject({ id, status: 'completed' });
  expect(wordsOf(session.messages)).toEqual(wordsOf((await room.session(id)).messages));
  expect(session.messages.map(({ type }) => type)).toEqual([
    'user',
    'assistant',
    'tool_use',
    'tool_result',
    'assistant',
  ]);
  expect((await state()).sessions.filter(listed => listed.id === id)).toHaveLength(1);
});

test('follow-ups go out one by one, and a steering text joins the running turn', async () => {
  // The promise holds the model's first answer open until goOn is called, so that the texts below
  // arrive during the turn.
  let goOn = () => {};
  const pause = new Promise<void>(resolve => {
    goOn = resolve;
  });
  const before = room.model.requests.length;
  room.model.play([{ pause }, { tool: 'exec', input: { command: 'echo one' } }], 'First.', 'Second.', 'Third.');
  const id = await start('first');
  // Once the model has the request, the turn is certainly running.
  await room.model.requested(before + 1);
  const steered = room.workbench.page.evaluate(sessionId => {
    for (const text of ['second', 'third']) {
      const steer = { id: text, sessionId, text, status: 'pending', createdAt: 1, updatedAt: 1 } as const;
      tested.store.dispatch(tested.actions.addPendingSteer(steer));
    }
    return tested.service.submitSteer({ sessionId, clientSteerId: 'steer', text: 'use tabs' });
  }, id);
  expect(await steered).toBe(true);
  goOn();
  const session = await ended();
  // Index before + 1 is the second request of the test, the one that follows the tool call. The
  // steering text has to be in it rather than in a turn of its own.
  expect(JSON.stringify(room.model.requests[before + 1]?.body.messages)).toContain('use tabs');
  expect(session.messages.filter(({ type }) => type !== 'tool_use').map(({ content }) => content)).toEqual(
    expect.arrayContaining(['first', 'First.', 'second', 'Second.', 'third', 'Third.']),
  );
  // The first turn takes two requests, one before and one after the tool, and each follow-up takes
  // one: 2 + 1 + 1 = 4.
  expect(room.model.requests).toHaveLength(before + 4);
});

test('after a lost link the answer is whole, and nothing stands twice', async () => {
  let goOn = () => {};
  const pause = new Promise<void>(resolve => {
    goOn = resolve;
  });
  room.model.play([{ text: 'Half of it' }, { pause }, { text: ' and the rest.' }]);
  await start('talk');
  await until(async () => (await state()).currentSession?.messages.at(-1)?.content === 'Half of it', 'half the answer');
  // The next send puts the original method back and closes the socket instead of sending. The
  // version request exists only to trigger it, and its failure is ignored.
  await room.workbench.page.evaluate(() => {
    const { send } = WebSocket.prototype;
    WebSocket.prototype.send = function () {
      WebSocket.prototype.send = send;
      this.close();
    };
    window.desktopBridge.appInfo.getVersion().catch(() => {});
  });
  // The model goes on only after the socket was told to close, so the second half cannot have come
  // before the loss.
  goOn();
  const session = await ended();
  expect(session.messages.map(({ content }) => content)).toEqual(['talk', 'Half of it and the rest.']);
});

test('a stop leaves what was said, and the next prompt works', async () => {
  // The pause is a full minute, so the turn ends through the stop and not by itself.
  room.model.play([{ text: 'I am thinking' }, { pause: 60_000 }], 'Here I am.');
  const id = await start('think');
  await until(async () => (await state()).currentSession?.messages.at(-1)?.content === 'I am thinking', 'its words');
  expect(await room.workbench.page.evaluate(sessionId => tested.service.stopSession(sessionId), id)).toBe(true);
  // The empty object matches any prompt message, but the list must still have exactly two entries.
  expect(await ended()).toMatchObject({ status: 'idle', messages: [{}, { content: 'I am thinking' }] });
  const prompt = { sessionId: id, prompt: 'still there?' };
  expect(await room.workbench.page.evaluate(request => tested.service.continueSession(request), prompt)).toBe(true);
  expect((await ended()).messages.at(-1)?.content).toBe('Here I am.');
});

test('a question outlives the page that showed it', async () => {
  const question = { question: 'Which one?', header: 'Choice', options: [{ label: 'Red' }, { label: 'Blue' }] };
  room.model.play({ tool: 'AskUserQuestion', input: { questions: [question] } }, 'Blue it is.');
  const id = await start('ask me');
  await until(async () => (await state()).pendingPermissions.length === 1, 'the question');
  await room.workbench.page.reload();
  // The reload threw away the bundle together with its store, so the waiting question can only
  // come from outside the page.
  await putServiceInPage();
  const [request] = (await state()).pendingPermissions;
  expect(request).toMatchObject({ sessionId: id, toolName: 'AskUserQuestion' });

  // The new store has no session open, and ended() looks at the open one.
  await room.workbench.page.evaluate(sessionId => tested.service.loadSession(sessionId), id);
  const answer = { ...request!.toolInput, answers: { 'Which one?': 'Blue' } };
  const answered = await room.workbench.page.evaluate(
    (requestId, updatedInput) => tested.service.respondToPermission(requestId, { behavior: 'allow', updatedInput }),
    ...([request!.requestId, answer] as const),
  );
  expect(answered).toBe(true);
  expect((await ended()).messages.at(-1)?.content).toBe('Blue it is.');
  expect(JSON.stringify(room.model.requests.at(-1)?.body.messages)).toContain('Blue');
});
