// @vitest-environment happy-dom
import type { CoworkContinueRequest, CoworkSession } from '@shared/cowork/records';
import { installTestBridge } from '@support/windowBridge';
import { coworkSlice } from '@window/state/cowork';
import type { CoworkPendingSteer } from '@window/state/cowork/records';
import { store } from '@window/state/store';
import { beforeEach, expect, test } from 'vitest';
import { CoworkQueuedFollowUpCoordinator, type FollowUpDependencies } from './coordinator';
import { buildCoworkContinuationSystemPrompt } from './systemPrompt';

const {
  setCurrentSession,
  updateSessionStatus,
  addPendingSteer,
  updateSteerStatus,
  removePendingSteer,
  clearSteerQueue,
} = coworkSlice.actions;
const sessionId = 's';
/**
 * Waits 2 ms so that the promise chain started by a handler can finish. The handlers return
 * nothing that a test could await.
 */
const settle = () => new Promise(resolve => setTimeout(resolve, 2));

beforeEach(() => {
  installTestBridge();
  // The tests share one store object, so the queue that an earlier test left under this session id
  // is emptied first.
  store.dispatch(clearSteerQueue(sessionId));
  // The session starts as the current one and running. A picked item therefore goes through the
  // stop, unless a test changes the status.
  store.dispatch(setCurrentSession({ id: sessionId, status: 'running', messages: [] } as unknown as CoworkSession));
});

/**
 * The text equals the id, so an event such as "send a" names the item that was sent. Given fields
 * are spread last and replace the defaults.
 */
function queue(id: string, fields: Partial<CoworkPendingSteer> = {}): void {
  const times = { createdAt: 1, updatedAt: 1 };
  store.dispatch(addPendingSteer({ id, sessionId, text: id, status: 'pending', ...times, ...fields }));
}

/**
 * The ids still waiting, in queue order and joined by spaces: "a b" for two items, an empty string
 * for none.
 */
const queued = () => (store.getState().cowork.pendingSteers[sessionId] ?? []).map(({ id }) => id).join(' ');
const rejected = () => store.getState().cowork.rejectedSteers[sessionId]?.at(-1);

/**
 * Makes a coordinator on the real store with a recording fake for each request. The given deps
 * come last and replace a fake, and a replaced fake no longer records events or changes the
 * status.
 */
function build(deps: Partial<FollowUpDependencies> = {}) {
  const sent: CoworkContinueRequest[] = [];
  const events: string[] = [];
  const setStatus = (status: CoworkSession['status']) => store.dispatch(updateSessionStatus({ sessionId, status }));
  const coordinator: CoworkQueuedFollowUpCoordinator = new CoworkQueuedFollowUpCoordinator({
    getState: store.getState,
    dispatch: store.dispatch,
    log: () => {},
    continueSession: async request => {
      events.push(`send ${request.prompt}`);
      sent.push(request);
      setStatus('running');
      return true;
    },
    // Plays a stop whose own completion and idle events arrive before its promise resolves. The
    // completion comes while the interrupt is still registered, so it must not send the head of
    // the queue.
    stopSession: async () => {
      events.push('stop');
      await settle();
      coordinator.handleSessionCompleted(sessionId); // the stop itself ends the turn
      setStatus('idle');
      coordinator.handleSessionIdle(sessionId);
      return true;
    },
    ...deps,
  });
  return { coordinator, sent, events, setStatus };
}

test('each completed turn sends the next item, however often its end is told', async () => {
  const { coordinator, events } = build();
  queue('a');
  queue('b');
  // The first round sends a and leaves b, the second sends b and leaves nothing.
  for (const expected of ['b', '']) {
    coordinator.handleSessionCompleted(sessionId);
    // The first call registered its item before it first awaited, so this repeat finds one in
    // flight and is dropped.
    coordinator.handleSessionCompleted(sessionId);
    await settle();
    coordinator.handleSessionCompleted(sessionId); // late news of the turn before
    await settle();
    expect(queued()).toBe(expected);
    // Only now does the sent turn count as started. Without this call the completions of the next
    // round would be ignored as stale.
    coordinator.handleSessionRunning(sessionId);
  }
  // With an empty queue a completion sends nothing, so the events stay at two.
  coordinator.handleSessionCompleted(sessionId);
  await settle();
  expect(events).toEqual(['send a', 'send b']);
});

test('a picked item takes the place of the running turn', async () => {
  const { coordinator, events } = build();
  queue('a');
  queue('b');
  // Both picks start in the same tick. The one for b registers its interrupt before it waits for
  // the stop, so the one for a is refused and its item stays queued.
  const [first, second] = await Promise.all([
    coordinator.submitSelected(sessionId, 'b'),
    coordinator.submitSelected(sessionId, 'a'),
  ]);
  expect([first, second]).toEqual([true, false]);
  expect(events).toEqual(['stop', 'send b']);
  expect(queued()).toBe('a');
});

test('a picked item of a session at rest is sent at once; a stop that fails sends nothing', async () => {
  const { coordinator, events, setStatus } = build({ stopSession: async () => false });
  queue('a');
  // The session is still running here, so the item needs the stop, which answers false. The item
  // stays in the queue, and the next pick can still send it.
  expect(await coordinator.submitSelected(sessionId, 'a')).toBe(false);
  setStatus('error');
  expect(await coordinator.submitSelected(sessionId, 'a')).toBe(true);
  expect(events).toEqual(['send a']);
});

// Two separate checks after the preparation are tested: clearing the session flags the running
// operation, while a removed item is noticed by looking it up in the queue again.
test.each<[string, (coordinator: CoworkQueuedFollowUpCoordinator) => void]>([
  ['its session is deleted', coordinator => coordinator.clearSession(sessionId)],
  ['the user takes it back', () => void store.dispatch(removePendingSteer({ sessionId, steerId: 'a' }))],
])('an item is not sent when %s while its pictures are read', async (_name, happen) => {
  const { coordinator, sent } = build({
    preparePromptPayload: async () => {
      happen(coordinator);
      return { success: true, payload: { finalPrompt: 'a' } };
    },
  });
  queue('a');
  expect(await coordinator.submit(sessionId, 'a', 'completed')).toBe(false);
  expect(sent).toEqual([]);
});

test('what cannot be sent waits with its reason, and holds up nothing', async () => {
  // One answer for each item: refused, failed with an error, accepted. Each completion must reach
  // the next item, so a refusal and an error both have to clear the mark of a starting turn.
  const answers = [() => false, () => Promise.reject(new Error('link lost')), () => true];
  const { coordinator } = build({ continueSession: async () => answers.shift()!() });
  for (const id of ['a', 'b', 'c']) queue(id);
  coordinator.handleSessionCompleted(sessionId);
  await settle();
  expect(rejected()).toMatchObject({ id: 'a', reason: 'runtime_rejected' });
  coordinator.handleSessionCompleted(sessionId);
  await settle();
  expect(rejected()).toMatchObject({ id: 'b', reason: 'unknown', error: 'link lost' });
  coordinator.handleSessionCompleted(sessionId);
  await settle();
  expect(queued()).toBe('');

  queue('d', { attachments: [{ path: 'inline:x', name: 'x.png', isImage: true, dataUrl: 'data:image/png;base64,' }] });
  queue('e', { attachments: [{ path: '/gone.png', name: 'gone.png', isImage: true }], modelSupportsImage: true });
  // The three answers are used up, so a second coordinator with the recording fake takes over.
  // Asking for e by its id passes over d, which stands first.
  const next = build();
  expect(await next.coordinator.submit(sessionId, 'e', 'idle_click')).toBe(true);
  // The picture that cannot be read does not block the item: its path goes into the prompt as a
  // labelled line. The label is left open in the pattern because it is a translated text.
  expect(next.sent[0]!.prompt).toMatch(/^e\n\n.+: \/gone\.png$/);
});

test('a steering text that its turn refuses late is not told as lost when it has become the next turn', async () => {
  const { coordinator } = build({
    continueSession: async () => {
      // The rejection is stored while the request is still under way, so the item has left the
      // pending list when the send succeeds. It must then vanish from the rejected list too.
      store.dispatch(updateSteerStatus({ sessionId, steerId: 'late', status: 'rejected' }));
      return true;
    },
  });
  queue('late');
  expect(await coordinator.submit(sessionId, undefined, 'completed')).toBe(true);
  expect([queued(), rejected()?.id]).not.toContain('late');
});

test('an item carries what was chosen for it, and leaves alone what is chosen for the next one', async () => {
  const { coordinator, sent } = build();
  // The draft choice y belongs to the next message. Sending a must use its own x and leave y in
  // the state.
  store.dispatch(coworkSlice.actions.setDraftSkillIds({ draftKey: sessionId, skillIds: ['y'] }));
  queue('a', { activeSkillIds: ['x'], skillPrompt: 'Use x.', codingOptimized: false });
  await coordinator.submit(sessionId, 'a', 'completed');
  expect(sent[0]).toMatchObject({ activeSkillIds: ['x'], systemPrompt: 'Use x.', codingOptimized: false });
  expect(store.getState().cowork.draftSkillIds[sessionId]).toEqual(['y']);
});

test('blank prompts are no prompt', () => {
  // Blank parts are dropped, but the kept ones are not trimmed: the spaces around b survive the
  // joining.
  expect(buildCoworkContinuationSystemPrompt('a', ' b ')).toBe('a\n\n b ');
  expect(buildCoworkContinuationSystemPrompt(' ', undefined)).toBeUndefined();
});
