// @vitest-environment happy-dom

import type { CoworkMessage, CoworkSession, CoworkSessionSummary } from '@shared/cowork/records';
import { type Handlers, installTestBridge } from '@support/windowBridge';
import { beforeEach, expect, test, vi } from 'vitest';

// The service and the store keep their state in modules. With a fresh registry each dynamic import
// in start() begins anew, and nothing leaks from one test into the next.
beforeEach(() => void vi.resetModules());

const message = (id: string, fields: Partial<CoworkMessage> = {}): CoworkMessage => ({
  id,
  type: 'assistant',
  content: id,
  timestamp: 1,
  ...fields,
});

/**
 * The upper bound is exclusive: messages(0, 100) gives m0 to m99.
 */
const messages = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => message(`m${from + i}`));

/**
 * Without fields this is a completed, empty session loaded from its beginning. The total follows
 * the given messages unless a test sets it, as it must when only a part is loaded.
 */
function session(id: string, fields: Partial<CoworkSession> = {}): CoworkSession {
  const own = { messages: [], messagesOffset: 0, ...fields };
  return { id, title: id, status: 'completed', totalMessages: own.messages.length, ...own } as unknown as CoworkSession;
}

const summary = (id: string, fields: Partial<CoworkSessionSummary> = {}) => session(id, fields as CoworkSession);

/**
 * Installs the bridge before the service is imported and started, as init already sends requests.
 * A test's handlers replace the defaults channel by channel. The imports come after the module
 * reset, so service, store and slice belong together.
 */
async function start(handlers: Handlers = {}) {
  const bridge = installTestBridge({
    'cowork:config:get': () => ({ success: true, config: { systemPrompt: 'Be brief.' } }),
    'openclaw:sessionPolicy:get': () => ({ success: true, config: { keepAlive: '7d' } }),
    'cowork:session:list': () => ({ success: true, sessions: [summary('s1')], hasMore: false }),
    'cowork:session:get': id => ({ success: true, session: session(id) }),
    'cowork:session:remoteManaged': () => ({ success: true, remoteManaged: false }),
    'cowork:permission:list': () => ({ success: true, requests: [] }),
    'cowork:session:markViewed': () => ({ success: true }),
    'log:fromRenderer': () => undefined,
    ...handlers,
  });
  const { coworkService } = await import('.');
  const { store } = await import('@window/state/store');
  const { coworkSlice } = await import('@window/state/cowork');
  await coworkService.init();
  // Gives only the first argument of each call, which on these channels is the id or the request
  // object.
  const asked = (channel: string) => bridge.calls.filter(call => call.channel === channel).map(call => call.args[0]);
  return { bridge, coworkService, store, actions: coworkSlice.actions, state: () => store.getState().cowork, asked };
}

/**
 * Waits on a real timer, which gives the promise chains behind an emitted event time to finish.
 */
const settle = () => new Promise(resolve => setTimeout(resolve, 5));

/**
 * Lets a test decide when a request is answered, and so what happens before that.
 */
function deferred<Value>() {
  let resolve!: (value: Value) => void;
  const promise = new Promise<Value>(done => {
    resolve = done;
  });
  return { promise, resolve };
}

test('starting listens once, however many screens ask, and loads what they show', async () => {
  const { coworkService, state, asked, bridge } = await start();
  // start() has already called init, so this second call must not ask for the list again.
  await coworkService.init();
  expect(asked('cowork:session:list')).toHaveLength(1);
  expect(state().sessions.map(({ id }) => id)).toEqual(['s1']);
  // The stored settings hold only systemPrompt. The next two values are defaults, and the policy
  // comes from its own request.
  expect(state().config).toMatchObject({
    systemPrompt: 'Be brief.',
    codingOptimizationEnabled: true,
    dreamingFrequency: '0 3 * * *',
    openClawSessionPolicy: { keepAlive: '7d' },
  });
  await coworkService.loadSession('s1');
  bridge.emit('cowork:stream:message', { sessionId: 's1', message: message('a') });
  // One event must give one message, also after two calls of init.
  expect(state().currentSession?.messages).toHaveLength(1);
});

test('a first answer of an unlisted session is whole, and its events keep their order', async () => {
  const list = deferred<object>();
  // The first answer serves init and lacks the session; the second is held back until all events
  // have been sent.
  const lists = [{ success: true, sessions: [], hasMore: false }, list.promise];
  const { bridge, state, store, actions } = await start({ 'cowork:session:list': () => lists.shift() });
  store.dispatch(actions.setCurrentSession(session('temp-new')));
  const of = { sessionId: 'temp-new' };
  bridge.emit('cowork:stream:message', { ...of, message: message('a', { content: 'He' }) });
  bridge.emit('cowork:stream:messageUpdate', { ...of, messageId: 'a', content: 'Hello' });
  bridge.emit('cowork:stream:permission', { ...of, request: { requestId: 'p', toolName: 't', toolInput: {} } });
  bridge.emit('cowork:stream:permissionDismiss', { requestId: 'p' });
  bridge.emit('cowork:stream:complete', { ...of, claudeSessionId: null });
  // The events wait while the list is being asked for, so nothing may show yet.
  expect(state().currentSession?.messages).toEqual([]);

  list.resolve({ success: true, sessions: [summary('temp-new')], hasMore: false });
  await settle();
  // The update can only find its message if the events are applied in the order they came. An
  // early completion would likewise be undone by the words after it.
  expect(state().currentSession).toMatchObject({ status: 'completed', messages: [{ content: 'Hello' }] });
  // The dismissal came after the request; the other way round, p would be left waiting.
  expect(state().pendingPermissions).toEqual([]);
});

test('a text that was too long for its events is whole after the turn, and stays so', async () => {
  const whole = 'x'.repeat(300);
  // Two messages are loaded from offset 7, so a is number 8 of the whole session and the total is
  // 9.
  const shown = session('s1', { status: 'running', messages: [message('q'), message('a')], messagesOffset: 7 });
  const { bridge, coworkService, state, asked } = await start({
    'cowork:session:get': () => ({ success: true, session: shown }),
    'cowork:session:getMessages': () => ({ success: true, messages: [message('a', { content: whole })], total: 9 }),
  });
  await coworkService.loadSession('s1');
  const cut = { sessionId: 's1', messageId: 'a', content: 'xx…', isCut: true };
  const answer = () => state().currentSession?.messages[1]?.content;
  bridge.emit('cowork:stream:messageUpdate', cut);
  await settle();
  // While the turn runs, the shortened text is good enough and no page is fetched for it.
  expect(answer()).toBe('xx…');
  bridge.emit('cowork:stream:complete', { sessionId: 's1', claudeSessionId: null });
  await settle();
  // An event with the cut text that comes after the fetch must not replace the whole one.
  bridge.emit('cowork:stream:messageUpdate', { ...cut, metadata: { isFinal: true } });
  expect(answer()).toBe(whole);
  // Only the one message that was cut is fetched: offset 7 + index 1 = 8.
  expect(asked('cowork:session:getMessages')).toEqual([{ sessionId: 's1', offset: 8, limit: 1 }]);
});

// The list handler never reports s1 as anything but running, so the completed status can only stem
// from the event.
test('the end of a turn is seen while another agent’s sessions are listed', async () => {
  const { bridge, coworkService, state } = await start({
    'cowork:session:list': ({ agentId }) => ({
      success: true,
      hasMore: false,
      sessions: agentId === 'other' ? [] : [summary('s1', { status: 'running' })],
    }),
  });
  // The list of this agent is empty, so s1 is unlisted when its end is announced.
  await coworkService.loadSessions('other');
  bridge.emit('cowork:stream:complete', { sessionId: 's1', claudeSessionId: null });
  await settle();
  expect(state().sessions).toMatchObject([{ id: 's1', status: 'completed' }]);
});

test('the words of a running turn change the state at once and draw the screens once per frame', async () => {
  const { bridge, coworkService, state, store } = await start();
  await coworkService.loadSession('s1');
  bridge.emit('cowork:stream:message', { sessionId: 's1', message: message('a') });
  const draw = vi.fn();
  store.subscribe(draw);
  // The loop is synchronous, so no frame can pass between the fifty updates.
  for (let i = 0; i < 50; i++) {
    bridge.emit('cowork:stream:messageUpdate', { sessionId: 's1', messageId: 'a', content: `word ${i}` });
  }
  // The state is read directly and has the last word already, although no subscriber has been
  // called.
  expect(state().currentSession?.messages[0]?.content).toBe('word 49');
  expect(draw).not.toHaveBeenCalled();
  // The fifty changes must arrive as a single call once the frame comes.
  await vi.waitFor(() => expect(draw).toHaveBeenCalledTimes(1));
});

// The session starts out as completed in each row, and the last column is its status after the
// event. A tool result shows that a run is going on, while a notice or a late word does not revive
// it. Both error texts speak of something running, but only the one about the session itself
// counts as busy.
test.each([
  ['a tool result', 'cowork:stream:message', { message: message('r', { type: 'tool_result' }) }, 'running'],
  ['a notice', 'cowork:stream:message', { message: message('s', { type: 'system' }) }, 'completed'],
  ['a late word', 'cowork:stream:messageUpdate', { messageId: 'a', content: 'x' }, 'completed'],
  ['a status', 'cowork:stream:sessionStatus', { status: 'error' }, 'error'],
  ['a report that it is busy', 'cowork:stream:error', { error: 'Session s1 is still running.' }, 'running'],
  ['a failure', 'cowork:stream:error', { error: 'The run failed: a server is already running' }, 'error'],
])('a completed session after %s', async (_name, channel, payload, status) => {
  const { bridge, state } = await start();
  bridge.emit(channel, { sessionId: 's1', ...payload });
  expect(state().sessions[0]!.status).toBe(status);
});

// The number in each case is the message count after the error: 1 means it was recognised as
// shown, 2 that it was added.
test('an error that the session already shows is not shown again', async () => {
  const shown = (age: number, fields: Partial<CoworkMessage>) =>
    message('e', { type: 'system', timestamp: Date.now() - age, ...fields });
  // The text matches despite surrounding spaces, and also when it stands in the metadata. Nine
  // seconds are recent enough and eleven are not. An assistant message with the same words does
  // not count as the error.
  const cases: [CoworkMessage, number][] = [
    [shown(9_000, { content: ' boom ' }), 1],
    [shown(9_000, { content: '', metadata: { error: 'boom' } }), 1],
    [shown(11_000, { content: 'boom' }), 2],
    [shown(0, { type: 'assistant', content: 'boom' }), 2],
  ];
  const { bridge, state, store, actions } = await start();
  for (const [earlier, count] of cases) {
    store.dispatch(actions.setCurrentSession(session('s1', { messages: [earlier] })));
    bridge.emit('cowork:stream:error', { sessionId: 's1', error: 'boom' });
    expect(state().currentSession?.messages).toHaveLength(count);
  }
  // By this the end of the turn is announced as a failure.
  expect(state().currentSession?.messages.at(-1)?.metadata?.error).toBe('boom');
});

test('a reloaded window gets the requests that wait, and one that is settled goes', async () => {
  const request = (requestId: string) => ({ requestId, toolName: 'AskUserQuestion', toolInput: {} });
  // Changed later in the test to play a main process whose waiting requests are different ones
  // after the lost link.
  let waiting = ['p1', 'p2'];
  const { bridge, state, coworkService } = await start({
    'cowork:permission:list': () => ({
      success: true,
      requests: waiting.map(id => ({ sessionId: 's1', request: request(id) })),
    }),
    'cowork:permission:respond': ({ requestId }) => {
      // Only p1 can be answered; the response to p2 is rejected.
      if (requestId !== 'p1') throw new Error('link lost');
      return { success: true };
    },
  });
  const ids = () => state().pendingPermissions.map(({ requestId }) => requestId);
  // init has already fetched p2 from the list, so this event must not add it a second time.
  bridge.emit('cowork:stream:permission', { sessionId: 's1', request: request('p2') });
  expect(ids()).toEqual(['p1', 'p2']);
  expect(await coworkService.respondToPermission('p1', { behavior: 'allow' })).toBe(true);
  // The rejection becomes false, and p2 stays so that the user can answer it again.
  expect(await coworkService.respondToPermission('p2', { behavior: 'allow' })).toBe(false);
  expect(ids()).toEqual(['p2']);
  // On reconnecting the fetched list replaces the old one, which is how p2 goes without a
  // dismissal event.
  waiting = ['p3'];
  bridge.emit('bridge:reconnected');
  await settle();
  expect(ids()).toEqual(['p3']);
});

test('a lost link is made up for: list, open session with its loaded range, engine', async () => {
  const engine = { phase: 'running' };
  let stored = messages(0, 100);
  // Messages in here are stored only when the next page is requested. This plays one that arrives
  // between the answer with the session and the answer with its page.
  const added: CoworkMessage[] = [];
  const { bridge, coworkService, state } = await start({
    'cowork:session:get': id => {
      // The session comes with its last 30 messages, here from offset 70 of 100.
      const offset = stored.length - 30;
      return {
        success: true,
        session: session(id, { messages: stored.slice(offset), messagesOffset: offset, totalMessages: stored.length }),
      };
    },
    'cowork:session:getMessages': ({ offset, limit }) => {
      stored = [...stored, ...added.splice(0)];
      return { success: true, offset, total: stored.length, messages: stored.slice(offset, offset + limit) };
    },
    'openclaw:engine:getStatus': () => ({ success: true, status: engine }),
  });
  await coworkService.loadSession('s1');
  // Loads 50 older messages, which moves the offset from 70 to 20.
  expect(await coworkService.loadMoreMessages('s1')).toBe(true);
  // The main process does not store this message, so the refresh has to remove it along with the
  // error status.
  bridge.emit('cowork:stream:error', { sessionId: 's1', error: 'a notice of this window only' });
  expect(state().currentSession).toMatchObject({ messagesOffset: 20, status: 'error' });
  // The event that ends this is never sent, as if it had been lost with the link.
  bridge.emit('cowork:stream:contextMaintenance', { sessionId: 's1', active: true });
  // The last message has the same id but a new text, so the refresh must replace it and not just
  // append what is new.
  stored = [...messages(0, 99), message('m99', { content: 'the whole answer' })];
  added.push(message('m100'));
  bridge.emit('bridge:reconnected');
  await settle();
  const { messagesOffset, messages: shown, status } = state().currentSession!;
  // The range still begins at 20 and now reaches m100: 101 - 20 = 81.
  expect([messagesOffset, shown.length]).toEqual([20, 81]);
  expect(shown.slice(-2).map(({ content }) => content)).toEqual(['the whole answer', 'm100']);
  expect(status).toBe('completed');
  expect(state().contextMaintenanceSessionIds).toEqual([]);
  expect(coworkService.getOpenClawEngineStatusSnapshot()).toEqual(engine);
});

test('a refreshed session loses what was deleted, and keeps what it heard meanwhile', async () => {
  let stored = messages(0, 100);
  // Holds back the page of the refresh so that the end of the turn comes in between.
  const page = deferred<void>();
  const { bridge, coworkService, state } = await start({
    'cowork:session:get': id => {
      const offset = stored.length - 30;
      const fields = { messages: stored.slice(offset), messagesOffset: offset, totalMessages: stored.length };
      return { success: true, session: session(id, { ...fields, status: 'running' }) };
    },
    'cowork:session:getMessages': async ({ offset, limit }) => {
      await page.promise;
      return { success: true, offset, total: stored.length, messages: stored.slice(offset, offset + limit) };
    },
  });
  await coworkService.loadSession('s1');
  // Appends m100, m101 and m102 to the 30 loaded messages, which makes 33 from offset 70.
  for (const added of messages(100, 103)) bridge.emit('cowork:stream:message', { sessionId: 's1', message: added });
  // Leaves out m101, which the window has already shown.
  stored = [...messages(0, 101), message('m102')];
  bridge.emit('cowork:sessions:changed', { sessionIds: ['s1'] });
  await settle();
  // The session answer of the refresh still says running. This newer event has to win when the
  // page arrives.
  bridge.emit('cowork:stream:complete', { sessionId: 's1', claudeSessionId: null });
  page.resolve();
  await settle();
  const { messages: shown, messagesOffset, status } = state().currentSession!;
  // m70 to m100 are 31 messages, and m102 makes 32; m101 is gone. The start at 70 is kept although
  // a fresh session answer would begin at 72.
  expect([messagesOffset, shown.length, shown.at(-2)!.id, shown.at(-1)!.id]).toEqual([70, 32, 'm100', 'm102']);
  expect([status, state().isStreaming]).toEqual(['completed', false]);
});

test('from any place one reads on to the end without a gap, whatever comes meanwhile', async () => {
  let stored = messages(0, 200);
  const { coworkService, state, bridge } = await start({
    'cowork:session:list': () => ({ success: true, sessions: [summary('s1')], hasMore: false }),
    'cowork:session:get': id => {
      const messagesOffset = stored.length - 30;
      const fields = { messages: stored.slice(messagesOffset), messagesOffset, totalMessages: stored.length };
      return { success: true, session: session(id, fields) };
    },
    'cowork:session:getMessages': ({ offset, limit }) => ({
      ...{ success: true, offset, total: stored.length },
      messages: stored.slice(offset, offset + limit),
    }),
  });
  // The message is stored before it is announced, so a page requested at that moment may hold it
  // already.
  const add = () => {
    const next = message(`m${stored.length}`);
    stored = [...stored, next];
    bridge.emit('cowork:stream:message', { sessionId: 's1', message: next });
  };
  // Checks that the loaded messages are an unbroken run of the stored ones and returns its start,
  // its end (exclusive) and the known total.
  const loaded = () => {
    const { messages: shown, messagesOffset, totalMessages } = state().currentSession!;
    expect(shown.map(({ id }) => id)).toEqual(
      stored
        .slice(messagesOffset)
        .map(({ id }) => id)
        .slice(0, shown.length),
    );
    return [messagesOffset, messagesOffset + shown.length, totalMessages];
  };
  await coworkService.loadSession('s1');
  // Replaces the loaded tail by 50 messages around index 40, which are 15 to 64.
  await coworkService.loadMessageWindowAroundIndex('s1', 40);
  add();
  // The new message raises the total but is not appended, since that would leave a gap between 65
  // and 200.
  expect(loaded()).toEqual([15, 65, 201]);

  // Index 20 of the session is index 5 of the loaded range, as 20 - 15 = 5.
  stored = stored.with(20, message('m20', { content: 'changed' }));
  bridge.emit('cowork:sessions:changed', { sessionIds: ['s1'] });
  await settle();
  // The refresh keeps the reader's place and does not jump to the latest messages.
  expect(loaded()).toEqual([15, 65, 201]);
  expect(state().currentSession!.messages[5]!.content).toBe('changed');

  const pending = coworkService.loadNewerMessages('s1');
  // Comes while the page is under way. The range grows by that page to 115, and only the total
  // counts the new message.
  add();
  await pending;
  expect(loaded()).toEqual([15, 115, 202]);
  // Reads on page by page until the call returns false at the end.
  while (await coworkService.loadNewerMessages('s1'));
  add();
  // With the end loaded, the next message is appended at once, so the end and the total are both
  // 203.
  expect(loaded()).toEqual([15, 203, 203]);

  await coworkService.loadMessageWindowAroundIndex('s1', 0);
  stored = stored.slice(0, 190); // and nobody said so
  expect(await coworkService.loadLatestMessages('s1')).toBe(true);
  // The page was requested from the total the window knew: 203 - 50 = 153. Only 37 messages are
  // left from there, and the total is corrected to 190.
  expect(loaded()).toEqual([153, 190, 190]);
});

test('a page that no longer fits what is loaded leaves no gap', async () => {
  // Both pages are held back until the list and the session have changed beneath them.
  const pages = { list: deferred<object>(), messages: deferred<object>() };
  const loaded = () => ({ messages: messages(60, 90), messagesOffset: 60, totalMessages: 90 });
  const { coworkService, state, store, actions } = await start({
    'cowork:session:list': ({ offset }) =>
      offset ? pages.list.promise : { success: true, sessions: [summary('s1')], hasMore: true },
    'cowork:session:get': id => ({ success: true, session: session(id, loaded()) }),
    'cowork:session:getMessages': () => pages.messages.promise,
  });
  // With these the list has three entries, so the next page is asked for from a later offset,
  // which the handler holds back.
  store.dispatch(actions.appendSessions({ sessions: [summary('s2'), summary('s3')], hasMore: true }));
  await coworkService.loadSession('s1');
  const late = [coworkService.loadMoreSessions(), coworkService.loadMoreMessages('s1')];
  // Starts the list over with s1 alone. The held page belongs behind three entries and no longer
  // fits.
  await coworkService.loadSessions();
  // The loaded range now begins at 90. Putting m10 to m59 before it would leave out m60 to m89.
  store.dispatch(actions.setCurrentSession(session('s1', { messages: [], messagesOffset: 90 })));
  pages.list.resolve({ success: true, sessions: [summary('s4')], hasMore: false });
  pages.messages.resolve({ success: true, messages: messages(10, 60), offset: 10, total: 90 });
  // Both calls report false, as neither page was taken.
  expect(await Promise.all(late)).toEqual([false, false]);
  expect([state().sessions.length, state().currentSession?.messages.length]).toEqual([1, 0]);
});

test('only the latest answer counts, for lists and for sessions', async () => {
  const slow = deferred<object>();
  const { coworkService, state } = await start({
    'cowork:session:list': ({ agentId }) =>
      agentId === 'slow' ? slow.promise : { success: true, sessions: [summary(agentId ?? 's1')], hasMore: true },
    'cowork:session:get': id => (id === 'slow' ? slow.promise : { success: true, session: session(id) }),
  });
  // These are asked first and answered last.
  const late = [coworkService.loadSessions('slow'), coworkService.loadSession('slow')];
  await Promise.all([coworkService.loadSessions('fast'), coworkService.loadSession('fast')]);
  // One object answers both requests, with a list for the one and a session for the other.
  slow.resolve({ success: true, sessions: [], session: session('slow'), hasMore: false });
  await Promise.all(late);
  // hasMoreSessions is checked as well, because the late answer would have set it to false.
  expect([state().currentSessionId, state().sessions[0]!.id, state().hasMoreSessions]).toEqual(['fast', 'fast', true]);
});

test('news of the session on screen take the user nowhere', async () => {
  // Keeps the latest held answer per session, so a second request for the same id replaces the
  // first.
  const answers: Record<string, ReturnType<typeof deferred<object>>> = {};
  const { bridge, coworkService, state } = await start({
    'cowork:session:get': id => {
      answers[id] = deferred();
      return answers[id].promise;
    },
  });
  const answer = async (id: string) => {
    answers[id]!.resolve({ success: true, session: session(id) });
    await settle();
    return state().currentSessionId;
  };
  void coworkService.loadSession('s1');
  expect(await answer('s1')).toBe('s1');

  const change = async () => {
    bridge.emit('cowork:sessions:changed', { sessionIds: [] });
    await settle();
  };
  // The user is on the way to s2 when the news about the open session comes.
  void coworkService.loadSession('s2');
  await change();
  // s2 opens first. The answer for s1 arrives after that and must not take the user back.
  expect([await answer('s2'), await answer('s1')]).toEqual(['s2', 's2']);
  await change();
  // Closing the session has the same effect: an answer on its way must not open it again.
  coworkService.clearSession();
  expect(await answer('s2')).toBeNull();
});

test('a refused turn says why, and a runtime that is not ready changes nothing', async () => {
  // The first refusal is a real error. The second only says that the runtime is not ready and
  // brings its status along.
  const answers = [
    { success: false, error: 'model not found' },
    { success: false, error: 'not ready', code: 'ENGINE_NOT_READY', engineStatus: { phase: 'starting' } },
  ];
  const { coworkService, state, asked } = await start({ 'cowork:session:continue': () => answers.shift() });
  await coworkService.loadSession('s1');
  const turn = { sessionId: 's1', prompt: 'go on', draftKey: 'not for the main process' };
  expect(await coworkService.continueSession(turn)).toBe(false);
  // The draft key is of use to the window only and must be taken out of the request.
  expect(asked('cowork:session:continue')[0]).not.toHaveProperty('draftKey');
  expect(state().currentSession).toMatchObject({ status: 'error', messages: { length: 1 } });
  expect(state().isStreaming).toBe(false);

  // Opens the session afresh, so the error status of the first refusal is gone before the second.
  await coworkService.loadSession('s1');
  expect(await coworkService.continueSession(turn)).toBe(false);
  expect(state().currentSession).toMatchObject({ status: 'completed', messages: { length: 1 } });
  // The engine status in the refusal is taken over, without a separate request for it.
  expect(coworkService.getOpenClawEngineStatusSnapshot()).toEqual({ phase: 'starting' });
});

test('a turn that never reached the main process leaves no session running', async () => {
  // Throws instead of answering, so the request itself is rejected.
  const lost = () => {
    throw new Error('link lost');
  };
  const { coworkService, state } = await start({ 'cowork:session:continue': lost, 'cowork:session:start': lost });
  await coworkService.loadSession('s1');
  // Unlike a refusal, which gives false, a lost link reaches the caller as an exception. The
  // running mark must be taken back all the same.
  await expect(coworkService.continueSession({ sessionId: 's1', prompt: 'x' })).rejects.toThrow('link lost');
  expect([state().currentSession?.status, state().isStreaming]).toEqual(['completed', false]);
  await expect(coworkService.startSession({ prompt: 'x' })).rejects.toThrow('link lost');
  expect(state().isStreaming).toBe(false);
});

test('a task that could not be started leaves alone the running one that was opened meanwhile', async () => {
  const answer = deferred<object>();
  const { coworkService, state } = await start({
    'cowork:session:start': () => answer.promise,
    'cowork:session:get': id => ({ success: true, session: session(id, { status: 'running' }) }),
  });
  const started = coworkService.startSession({ prompt: 'x' });
  // Streaming is set before the main process has answered.
  expect(state().isStreaming).toBe(true);
  // From here on the streaming mark belongs to s1, which is running.
  await coworkService.loadSession('s1');
  answer.resolve({ success: false, error: '' });
  await started;
  // The failed start may clear only its own mark; switching it off now would show s1 as idle.
  expect(state().isStreaming).toBe(true);
});

test('settings that were stored but not applied are shown as they are', async () => {
  const config = { workingDirectory: '/old' };
  const { coworkService, state } = await start({
    'cowork:config:get': () => ({ success: true, config: { ...config } }),
    'cowork:config:set': changes => {
      // Stores the change and then reports a failure, which is the case in which updateConfig
      // loads the settings again.
      Object.assign(config, changes);
      return { success: false, error: 'later', code: 'ENGINE_NOT_READY' };
    },
  });
  expect(await coworkService.updateConfig({ workingDirectory: '/new' })).toBe(false);
  // The call returned false, yet the new value shows, as it was read back from the main process.
  expect(state().config.workingDirectory).toBe('/new');
});

test('a steering text is taken, or waits with the reason', async () => {
  // Two answers for three calls: a request for the blank text would use up the first one and upset
  // the rest.
  const answers = [
    { success: true, status: 'accepted' },
    { success: false, status: 'rejected', reason: 'no_active_turn', error: 'The turn is over' },
  ];
  const { coworkService, state, asked } = await start({ 'cowork:session:submitSteer': () => answers.shift() });
  const steer = (clientSteerId: string, text: string) =>
    coworkService.submitSteer({ sessionId: 's1', clientSteerId, text });
  // Text of spaces only is refused before anything is sent.
  expect(await steer('1', '  ')).toBe(false);
  expect(await steer('2', ' use tabs ')).toBe(true);
  expect(await steer('3', 'no, spaces')).toBe(false);
  // The text goes out trimmed, and the blank one is not among the requests.
  expect(asked('cowork:session:submitSteer')).toMatchObject([{ text: 'use tabs' }, { text: 'no, spaces' }]);
  expect(state().pendingSteers.s1).toBeUndefined();
  // The rejected text is kept under its client id with the reason, while the accepted one leaves
  // nothing behind.
  expect(state().rejectedSteers.s1).toMatchObject([{ id: '3', reason: 'no_active_turn', error: 'The turn is over' }]);
});
