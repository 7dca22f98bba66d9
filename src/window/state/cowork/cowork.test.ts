/*
 * Drives the reducer with sequences of actions and checks the state that results. The helper run
 * applies the steps in order to a fresh state or to one passed in, and opened supplies a state
 * with one session open. Messages and sessions are built with their id as content or title, so
 * that expectations can be written in ids. Date.now is replaced by a variable that the tests move
 * by hand.
 */
import type { CoworkBtwEntry, CoworkMessage, CoworkSession } from '@shared/cowork/records';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { coworkSlice } from '.';
import type { CoworkPendingSteer } from './records';
import type { CoworkState } from './state';
import { COWORK_STEER_QUEUE_LIMIT } from './steering';

const { actions, reducer } = coworkSlice;
type Action = ReturnType<(typeof actions)[keyof typeof actions]>;

/**
 * The mock reads this variable at each call, so assigning to it is enough to move the clock. It is
 * set back to 1000 before each test.
 */
let now = 0;
beforeEach(() => {
  now = 1_000;
  vi.spyOn(Date, 'now').mockImplementation(() => now);
});
afterEach(() => void vi.restoreAllMocks());

/**
 * No reducer handles the type "start", so that action yields the initial state.
 */
const run = (steps: Action[], from?: CoworkState) =>
  steps.reduce<CoworkState>((state, step) => reducer(state, step), from ?? reducer(undefined, { type: 'start' }));

/**
 * The fixed timestamp of 500 lies below the mocked clock, which lets a test tell a message's own
 * time from the time of the action.
 */
const message = (id: string, type: CoworkMessage['type'] = 'assistant', more: Partial<CoworkMessage> = {}) => ({
  id,
  type,
  content: id,
  timestamp: 500,
  ...more,
});

/**
 * The cast allows a record with only the fields that these tests need.
 */
const session = (id: string, messages: CoworkMessage[] = [], more: Partial<CoworkSession> = {}) =>
  ({ id, title: id, status: 'idle', pinned: false, pinOrder: null, updatedAt: 1, messages, ...more }) as CoworkSession;

const opened = (id: string, messages: CoworkMessage[] = []) => run([actions.setCurrentSession(session(id, messages))]);

test('opening a session lists it, but not a temporary one', () => {
  const state = run([
    actions.setSessions([session('a'), session('b', [], { title: 'old' })]),
    actions.setCurrentSession(session('b', [message('m')], { title: 'new' })),
    actions.setCurrentSession(session('temp-1')),
  ]);
  // Opening b replaced its old title without moving it, and temp-1 was not listed.
  expect(state.sessions.map(({ id, title }) => `${id} ${title}`)).toEqual(['a a', 'b new']);
  // The session came without counts or messages, and both counts are filled in as 0.
  expect(state.currentSession).toMatchObject({ id: 'temp-1', messagesOffset: 0, totalMessages: 0 });
});

test('a session that is started while it is listed already stands in the list once, in front', () => {
  const state = run([actions.setSessions([session('a'), session('b')]), actions.addSession(session('b'))]);
  expect(state.sessions.map(({ id }) => id)).toEqual(['b', 'a']);
  // The list holds summaries, so the messages of the started session must not be copied into it.
  expect(state.sessions[0]).not.toHaveProperty('messages');
});

test('a new task is not taken for the IM conversation that was open before', () => {
  const mirrored = run([actions.setRemoteManaged(true)], opened('im'));
  // Each call starts again from the mirrored state, so the three cases do not influence one
  // another.
  const isManaged = (...steps: Action[]) => run(steps, mirrored).remoteManaged;
  expect(isManaged(actions.setCurrentSession(session('im')))).toBe(true);
  expect(isManaged(actions.addSession(session('new')))).toBe(false);
  expect(isManaged(actions.clearCurrentSession())).toBe(false);
});

// Session a is open, so neither its message nor its completion marks it. A message is enough to
// mark b, and a completed run to mark c, although neither is listed.
test('only what happens off screen is unread, until it is opened', () => {
  const elsewhere = run(
    [
      actions.addMessage({ sessionId: 'a', message: message('m') }),
      actions.addMessage({ sessionId: 'b', message: message('m') }),
      actions.updateSessionStatus({ sessionId: 'c', status: 'completed' }),
      actions.updateSessionStatus({ sessionId: 'a', status: 'completed' }),
    ],
    opened('a'),
  );
  expect(elsewhere.unreadSessionIds).toEqual(['b', 'c']);
  expect(run([actions.setCurrentSession(session('b'))], elsewhere).unreadSessionIds).toEqual(['c']);
});

// The message late goes before m1, the second m1 is ignored, and m2 goes to the end because its
// anchor is unknown. Prepending then adds m0 but skips m1, which is already loaded.
test('messages join the open session once, in their place, and move its time only when the user wrote', () => {
  const state = run(
    [
      actions.addMessage({
        sessionId: 'a',
        message: message('late', 'user', { timestamp: 900 }),
        beforeMessageId: 'm1',
      }),
      actions.addMessage({ sessionId: 'a', message: message('m1') }),
      actions.addMessage({ sessionId: 'a', message: message('m2'), beforeMessageId: 'unknown' }),
      actions.prependMessages({ sessionId: 'a', messages: [message('m0'), message('m1')], newOffset: 4 }),
    ],
    opened('a', [message('m1')]),
  );
  expect(state.currentSession?.messages.map(({ id }) => id)).toEqual(['m0', 'late', 'm1', 'm2']);
  // The total counts m1, late and m2; prepending m0 does not raise it. The time of 900 comes from
  // the user's message, and the assistant's later m2 leaves it alone.
  expect(state.currentSession).toMatchObject({ totalMessages: 3, messagesOffset: 4, updatedAt: 900 });
  expect(state.sessions[0]?.updatedAt).toBe(900);
});

// The first message arrives before the rail is loaded and creates no rail item, yet it takes
// position 1 in the session. That is why m3 has offset 2. The blank m4 and the thinking message m5
// get no item.
test('the rail follows the messages', () => {
  const item = { messageId: 'm1', type: 'user' as const, sequence: 7, messageOffset: 0, timestamp: 1 };
  const state = run(
    [
      actions.addMessage({ sessionId: 'a', message: message('unloaded rail') }),
      actions.setMessageRailIndex({ sessionId: 'a', items: [{ ...item, preview: 'm1', contentLen: 2 }] }),
      actions.updateMessageContent({ sessionId: 'a', messageId: 'm1', content: '**longer** text' }),
      actions.addMessage({ sessionId: 'a', message: message('m3', 'user', { content: '```x```' }) }),
      actions.addMessage({ sessionId: 'a', message: message('m4', 'assistant', { content: '  ' }) }),
      actions.addMessage({ sessionId: 'a', message: message('m5', 'assistant', { metadata: { isThinking: true } }) }),
    ],
    opened('a', [message('m1', 'user')]),
  );
  expect(state.messageRailIndexBySessionId.a).toEqual([
    { ...item, timestamp: 500, preview: 'longer text', contentLen: 15 },
    expect.objectContaining({ messageId: 'm3', preview: 'Turn 2', sequence: null, messageOffset: 2 }),
  ]);
  // Once its content is blank, an item leaves the rail, while its neighbour stays.
  const blanked = run([actions.updateMessageContent({ sessionId: 'a', messageId: 'm1', content: ' ' })], state);
  expect(blanked.messageRailIndexBySessionId.a?.map(({ messageId }) => messageId)).toEqual(['m3']);
});

// One message is loaded at offset 40 of 90, so the end of the session is not on screen. The new
// message must not be placed right after m1, as that would hide the gap between them.
test('a message that comes while an earlier part is shown is counted at its place, the end', () => {
  const items = [{ messageId: 'm1', type: 'user' as const, sequence: 1, messageOffset: 40, timestamp: 1 }];
  const part = session('a', [message('m1', 'user')], { messagesOffset: 40, totalMessages: 90 });
  const state = run([
    actions.setCurrentSession(part),
    actions.setMessageRailIndex({ sessionId: 'a', items: [{ ...items[0]!, preview: 'm1', contentLen: 2 }] }),
    actions.addMessage({ sessionId: 'a', message: message('new') }),
    actions.updateMessageContent({ sessionId: 'a', messageId: 'new', content: 'more' }),
  ]);
  expect(state.currentSession).toMatchObject({ messages: [{ id: 'm1' }], totalMessages: 91 });
  // Offsets start at 0, so the 91st message has offset 90. Its preview follows later content even
  // though the message itself is not loaded.
  expect(state.messageRailIndexBySessionId.a?.at(-1)).toMatchObject({ messageOffset: 90, preview: 'more' });
});

// A plain append would put the new message after the summary; the expected order has it inserted
// before.
test('the hidden summary of a forked session stays last', () => {
  const summary = message('summary', 'system', { metadata: { kind: 'fork_compaction_summary' } });
  const state = run(
    [actions.addMessage({ sessionId: 'a', message: message('new', 'user') })],
    opened('a', [message('old'), summary]),
  );
  expect(state.currentSession?.messages.map(({ id }) => id)).toEqual(['old', 'new', 'summary']);
});

// The first update comes before its message and has to be retained. The second names another call
// but the same task, so it merges with the retained one: the count stays at max(5, 3) = 5 and the
// call id becomes call-2. The first message belongs to call-1 and keeps its earlier details, while
// t2 matches through its trimmed task id.
test('media progress reaches its message whenever that comes, and the poll count never goes down', () => {
  const generate = message('t1', 'tool_use', { metadata: { toolUseId: 'call-1' } });
  const asks = { toolName: 'crubelai_image_generate', toolInput: { action: 'status', taskId: ' task ' } };
  const state = run(
    [
      actions.updateToolUseMediaStatus({
        sessionId: 'a',
        toolCallId: 'call-1',
        details: { taskId: 'task', pollCount: 5 },
      }),
      actions.addMessage({ sessionId: 'a', message: generate }),
      actions.updateToolUseMediaStatus({
        sessionId: 'a',
        toolCallId: 'call-2',
        details: { upstreamTaskId: 'task', pollCount: 3, status: 'done' },
      }),
      actions.addMessage({ sessionId: 'a', message: message('t2', 'tool_use', { metadata: asks }) }),
    ],
    opened('a'),
  );
  const shown = state.currentSession?.messages.map(({ metadata }) => metadata?.mediaStatusDetails);
  const latest = { taskId: 'task', upstreamTaskId: 'task', pollCount: 5, status: 'done' };
  expect(shown).toEqual([{ taskId: 'task', pollCount: 5 }, latest]);
  // One record remains for the task, not one for each call.
  expect(state.pendingMediaStatusUpdates.a).toEqual([{ toolCallId: 'call-2', details: latest }]);
  // The message passed in must stay untouched, since the details are put on a copy.
  expect(generate.metadata).toEqual({ toolUseId: 'call-1' });
});

test('steers are queued up to a limit and leave the queue with their answer', () => {
  const steer = (id: string): CoworkPendingSteer => ({
    id,
    sessionId: 'a',
    text: id,
    status: 'pending',
    createdAt: 1,
    updatedAt: 1,
  });
  // One steer more than the limit is offered, and the last one finds the queue full.
  const many = Array.from({ length: COWORK_STEER_QUEUE_LIMIT + 1 }, (_, index) =>
    actions.addPendingSteer(steer(`s${index}`)),
  );
  // A known id replaces its steer in place, which works even in a full queue.
  const full = run([...many, actions.addPendingSteer({ ...steer('s0'), text: 'edited' })]);
  expect(full.pendingSteers.a).toHaveLength(COWORK_STEER_QUEUE_LIMIT);
  expect(full.pendingSteers.a?.[0]?.text).toBe('edited');

  const reject = (id: string) =>
    actions.updateSteerStatus({ sessionId: 'a', steerId: id, status: 'rejected', error: 'no' });
  const ids = full.pendingSteers.a!.map(({ id }) => id);
  const rejected = run([...ids.map(reject), actions.addPendingSteer(steer('last')), reject('last')], full);
  // A session whose queue has run empty loses its key as well.
  expect(rejected.pendingSteers).toEqual({});
  // With s0 to s19 and last, 21 steers were rejected; 20 are kept, so the oldest, s0, is gone.
  expect(rejected.rejectedSteers.a).toHaveLength(20);
  expect(rejected.rejectedSteers.a?.[0]?.id).toBe('s1');
  // An accepted steer is also taken out of the rejected ones, where an earlier answer had put it.
  const accepted = run([actions.updateSteerStatus({ sessionId: 'a', steerId: 'last', status: 'accepted' })], rejected);
  expect(accepted.rejectedSteers.a?.some(({ id }) => id === 'last')).toBe(false);
});

test('side conversations stay small, and none that waits is lost', () => {
  const entry = (sessionId: string, runId: string, more: Partial<CoworkBtwEntry> = {}): CoworkBtwEntry => ({
    sessionId,
    runId,
    question: runId,
    status: 'pending',
    createdAt: 1,
    ...more,
  });
  const sessions = Array.from({ length: 14 }, (_, index) => session(`s${index}`));
  const open = sessions.map(({ id }, index) => {
    now = 1_000 + index;
    return actions.openBtwThread({ sessionId: id });
  });
  let state = run([actions.setSessions(sessions), actions.appendBtwEntry(entry('s0', 'waiting'))]);
  // The reducer reads the clock when an action runs, so each thread needs its own step here to get
  // a later time than the one before it.
  for (const step of open) {
    now += 1;
    state = run([step], state);
  }
  // Opening s12 makes 13 threads and drops s1, and opening s13 drops s2. The thread of s0 is older
  // than both but has a waiting entry.
  expect(Object.keys(state.btwThreadsBySessionId)).toHaveLength(12);
  expect(state.btwThreadsBySessionId.s0).toBeDefined();
  expect(state.btwThreadsBySessionId.s1).toBeUndefined();
  // A session that is neither open nor listed gets no thread.
  expect(run([actions.openBtwThread({ sessionId: 'stranger' })], state)).toEqual(state);

  const runs = Array.from({ length: 51 }, (_, index) => `r${index}`);
  const asked = run(
    runs.map(runId => actions.appendBtwEntry(entry('s5', runId))),
    state,
  );
  const settle = (runId: string, answer: string) =>
    actions.settleBtwEntry(entry('s5', runId, { status: 'answered', answer }));
  // Appending does not trim, so 51 entries are present when r3 settles. As the only settled one it
  // is dropped at once, and its second result finds no entry. The long answer stays because r50 is
  // the newest, and all others still wait.
  const settled = run([settle('r3', 'yes'), settle('r3', 'changed'), settle('r50', 'x'.repeat(600_000))], asked);
  const { entries } = settled.btwThreadsBySessionId.s5!;
  expect(entries).toHaveLength(50);
  expect(entries.some(({ runId }) => runId === 'r3')).toBe(false);
  expect(entries.at(-1)).toMatchObject({ runId: 'r50', status: 'answered' });
});

test('a plan waits until it is handled, and a new one waits again', () => {
  const plan = { sessionId: 'a', messageId: 'm', planTextHash: 'h' };
  const waiting = run([actions.setPlanConfirmationAwaiting(plan)]);
  now = 2_000;
  // The check is for the same object, not an equal one: repeating a plan must not even move its
  // time, although the clock has advanced.
  expect(run([actions.setPlanConfirmationAwaiting(plan)], waiting)).toBe(waiting);
  expect(run([actions.setPlanConfirmationHandled({ sessionId: 'a', messageId: 'other' })], waiting)).toBe(waiting);
  // Without a messageId, whichever plan is waiting in the session is handled.
  const handled = run([actions.setPlanConfirmationHandled({ sessionId: 'a' })], waiting);
  expect(handled.planConfirmations.a).toMatchObject({ state: 'handled', updatedAt: 2_000 });
  const next = run([actions.setPlanConfirmationAwaiting({ ...plan, planTextHash: 'h2' })], handled);
  expect(next.planConfirmations.a?.state).toBe('awaiting');
});

// Request 2 carries a session id of its own and outlasts the end of the run in a.
test('a request is shown once and leaves with its session’s run', () => {
  const request = (requestId: string, sessionId: string) =>
    actions.enqueuePendingPermission({ requestId, sessionId, toolName: 't', toolInput: {} });
  const waiting = run([request('1', 'a'), request('1', 'a'), request('2', '__askuser__'), request('3', 'b')]);
  const ids = (state: CoworkState) => state.pendingPermissions.map(({ requestId }) => requestId);
  expect(ids(waiting)).toEqual(['1', '2', '3']);
  expect(ids(run([actions.updateSessionStatus({ sessionId: 'a', status: 'running' })], waiting))).toEqual([
    '1',
    '2',
    '3',
  ]);
  expect(ids(run([actions.updateSessionStatus({ sessionId: 'a', status: 'idle' })], waiting))).toEqual(['2', '3']);
  // Deleting b removes request 3, and dequeuing takes the first in line, request 1.
  expect(ids(run([actions.deleteSession('b'), actions.dequeuePendingPermission()], waiting))).toEqual(['2']);
});

// The run is set to running first, so that isStreaming has to be reset by the deletion. The
// unknown id must not disturb the rest.
test('deleting the open session closes it and forgets all that belonged to it', () => {
  const state = run(
    [
      actions.updateSessionStatus({ sessionId: 'a', status: 'running' }),
      actions.setDraftPrompt({ sessionId: 'a', draft: 'unsent' }),
      actions.setSteerDraft({ sessionId: 'a', draft: 'steer' }),
      actions.openBtwThread({ sessionId: 'a', prefill: 'q' }),
      actions.deleteSessions(['a', 'unknown']),
    ],
    opened('a'),
  );
  expect(state).toMatchObject({ sessions: [], currentSession: null, currentSessionId: null, isStreaming: false });
  // An empty object inside toMatchObject would also match a filled one, so emptiness is checked
  // with toEqual.
  expect([state.steerDrafts, state.btwThreadsBySessionId]).toEqual([{}, {}]);
  expect(state.draftPrompts).toEqual({});
});
