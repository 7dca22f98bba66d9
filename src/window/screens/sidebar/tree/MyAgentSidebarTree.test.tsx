// @vitest-environment happy-dom

import type { CoworkSessionSummary } from '@shared/cowork/records';
import { installTestBridge } from '@support/windowBridge';
import { coworkService } from '@window/services/cowork';
import { i18nService } from '@window/services/i18n';
import { CoworkUiEvent, onWindowEvent, raiseWindowEvent } from '@window/services/windowEvents';
import { agentSlice } from '@window/state/agentSlice';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { Provider } from 'react-redux';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { handleSelectSession } from '../selectSession';
import { MyAgentSidebarTree } from './MyAgentSidebarTree';
import { neighbourOf } from './useTreeShortcuts';

// Tells React that this environment supports act, which would otherwise warn at its use.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let root: Root;
/**
 * Plays the part of the stored sessions. The bridge reads the variable at each call, so a test
 * that reassigns or extends it changes what the next load returns.
 */
let sessions: CoworkSessionSummary[];
let bridge: ReturnType<typeof installTestBridge>;
let toasts: unknown[];
let stopListening: () => void;

/**
 * A higher index means an older task: Task 1 gets 98 and Task 20 gets 79, so the array starts out
 * newest first.
 */
const session = (index: number, agentId = 'main') =>
  ({
    id: `${agentId}-${index}`,
    agentId,
    title: `Task ${index}`,
    status: 'idle',
    createdAt: 1,
    updatedAt: 99 - index,
  }) as CoworkSessionSummary;
const agent = (id: string) => ({ id, name: id, enabled: true, pinned: false, sortOrder: null, icon: '' }) as never;

beforeEach(async () => {
  sessions = Array.from({ length: 20 }, (_, index) => session(index + 1));
  toasts = [];
  stopListening = onWindowEvent('app:showToast', detail => toasts.push(detail));
  bridge = installTestBridge({
    'cowork:session:list': ({ agentId, offset, limit }) => {
      const own = sessions.filter(each => each.agentId === agentId);
      // With 20 sessions, offset 6 and limit 10 give 20 > 16, so there is more; offset 16 gives 20
      // > 26, so there is not.
      return { success: true, sessions: own.slice(offset, offset + limit), hasMore: own.length > offset + limit };
    },
    'cowork:session:get': id => ({
      success: true,
      session: { ...sessions.find(each => each.id === id), messages: [] },
    }),
    'cowork:session:remoteManaged': () => ({ success: true, remoteManaged: false }),
  });
  // The tests look for buttons by their English text.
  i18nService.setLanguage('en', { persist: false });
  store.dispatch(agentSlice.actions.setAgents([agent('main'), agent('writer')]));
  store.dispatch(agentSlice.actions.setCurrentAgentId('main'));
  root = createRoot(document.body.appendChild(document.createElement('div')));
  // Awaiting act lets the first load and the updates that follow it finish, so each test begins
  // with tasks on the screen.
  await act(async () =>
    root.render(
      <Provider store={store}>
        <MyAgentSidebarTree onSetUpModel={() => {}} onShowCowork={() => {}} />
      </Provider>,
    ),
  );
});
afterEach(async () => {
  stopListening();
  await act(async () => root.unmount());
  // All tests here use the same store, so sessions left in it would reach the next one.
  store.dispatch(coworkSlice.actions.setSessions([]));
  document.body.replaceChildren();
});

/**
 * Task rows sit in a list item within an agent's list item; the doubled li leaves out the rows of
 * the agents.
 */
const titles = () => [...document.querySelectorAll('li li [data-tree-row]')].map(row => row.getAttribute('title'));
const click = (text: string) =>
  act(async () =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.includes(text))!.click(),
  );
const pages = () =>
  bridge.calls
    .filter(({ channel }) => channel === 'cowork:session:list')
    .map(({ args }) => args[0] as { limit: number; offset: number })
    .map(({ offset, limit }) => [offset, limit]);

test('the current agent shows its latest tasks, and more on demand', async () => {
  // The counts follow from the pages checked below: 6 first, then 6 + 10, then 16 + 4, because
  // only 20 sessions exist.
  expect(titles()).toHaveLength(6);
  await click('Show more');
  expect(titles()).toHaveLength(16);
  await click('Show more');
  expect(titles()).toHaveLength(20);
  expect(pages()).toEqual([
    [0, 6],
    [6, 10],
    [16, 10],
  ]);
  await click('Show less');
  expect(titles()).toHaveLength(6);
});

test('tasks that begin, change or go elsewhere do so here', async () => {
  // Task 0 has an updatedAt of 99, one more than Task 1, and so goes to the top.
  await act(async () => store.dispatch(coworkSlice.actions.setSessions([session(0), ...sessions])));
  expect(titles()[0]).toBe('Task 0');
  // The stored list loses main-1 as well, so that a reload could not bring it back.
  sessions = sessions.filter(({ id }) => id !== 'main-1');
  await act(async () => store.dispatch(coworkSlice.actions.deleteSessions(['main-0', 'main-1'])));
  expect(titles()[0]).toBe('Task 2');
  await act(async () =>
    store.dispatch(coworkSlice.actions.updateSessionTitle({ sessionId: 'main-2', title: 'Task 222' })),
  );
  expect(titles()[0]).toBe('Task 222');
});

test('a task whose run ends does not push another one under the pointer', async () => {
  const list = document.querySelector('li li')!.parentElement!;
  // React derives its enter and leave events from the bubbling over and out events, so those are
  // dispatched.
  const point = (type: string) => act(async () => list.dispatchEvent(new PointerEvent(type, { bubbles: true })));
  await point('pointerover');
  // Now the newest task by far, it would jump from third place to first if the pointer were not
  // over the list.
  const ended = { ...session(3), updatedAt: Date.now() };
  await act(async () => store.dispatch(coworkSlice.actions.setSessions([ended])));
  expect(titles().slice(0, 3)).toEqual(['Task 1', 'Task 2', 'Task 3']);
  // Only the order is held back. The row itself already shows the new age, as the old updatedAt of
  // 97 lies decades in the past.
  expect(list.children[2]!.textContent).toContain('1m');
  await point('pointerout');
  expect(titles().slice(0, 3)).toEqual(['Task 3', 'Task 1', 'Task 2']);
});

test('the shortcut for a task opens it, or says that there is none', async () => {
  await act(async () => raiseWindowEvent(CoworkUiEvent.ShortcutOpenAgentTaskSlot, { slot: 3 }));
  expect(store.getState().cowork.currentSessionId).toBe('main-3');
  // A fractional slot is ignored without a toast, whereas 21 is a proper slot with only 20 tasks
  // to fill it, and its toast names the number.
  await act(async () => raiseWindowEvent(CoworkUiEvent.ShortcutOpenAgentTaskSlot, { slot: 1.5 }));
  expect(toasts).toEqual([]);
  await act(async () => raiseWindowEvent(CoworkUiEvent.ShortcutOpenAgentTaskSlot, { slot: 21 }));
  expect(toasts).toEqual([expect.stringContaining('21')]);
});

test('of two tasks that were pressed in a row, the later one opens', async () => {
  sessions.push(session(1, 'writer'), session(2, 'writer'));
  const select = (task: CoworkSessionSummary) => handleSelectSession(task, () => {});
  // Both calls start before either ends. The first has to wait for the writer's sessions, and
  // meanwhile the second sets selectedLast to writer-2, so the first gives up when isLeft is
  // asked.
  await act(() => Promise.all(sessions.slice(-2).map(select)));
  expect(store.getState().cowork.currentSessionId).toBe('writer-2');

  await act(async () => {
    const opened = select(sessions[0]!);
    // Runs while the call above is still waiting. selectedLast still names main-1, so isLeft can
    // learn of the change only from the navigation target in the store.
    coworkService.clearSession();
    await opened;
  });
  expect(store.getState().cowork.currentSessionId).toBeNull();
});

// The list wraps at both ends, and an agent that is not in it leads to the first one going forward
// and to the last one going back.
test.each([
  ['c', 'next', 'a'],
  ['a', 'previous', 'c'],
  ['hidden', 'next', 'a'],
  ['hidden', 'previous', 'c'],
] as const)('from agent %s the %s one is %s', (current, direction, target) => {
  expect(neighbourOf(['a', 'b', 'c'], current, direction)).toBe(target);
});
