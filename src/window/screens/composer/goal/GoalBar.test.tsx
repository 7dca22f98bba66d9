// @vitest-environment happy-dom
import { type CoworkGoalStatus, CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkGoal, CoworkSession } from '@shared/cowork/records';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { expect, test, vi } from 'vitest';
import { GoalBar } from './GoalBar';

// React expects this flag wherever `act` is used, and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

/**
 * Renamed so that the global `Error` isn't shadowed.
 */
const { Running, Completed, Idle, Error: Failed } = CoworkSessionStatus;

// The commands leave out "clear", which the assertion adds to each row because that button is
// always there. A completed session still counts as in progress, unlike a failed or idle one.
test.each<[session: CoworkSessionStatus, goal: CoworkGoalStatus, summary: RegExp, commands: string[]]>([
  [Running, 'active', /^In progress/, ['pause']],
  [Completed, 'active', /^In progress/, ['pause']],
  [Failed, 'active', /^Interrupted:/, ['resume', 'pause']],
  [Idle, 'active', /^Interrupted:/, ['resume', 'pause']],
  [Failed, 'paused', /^Paused/, ['resume']],
])('in a session that is "%s", a goal that is "%s" is shown as %s', async (status, goalStatus, summary, commands) => {
  // The expected summaries are English, so the language is set before anything is rendered.
  localStorage.setItem('crubel-language', 'en');
  const session = { id: 's', status, messages: [], messagesOffset: 0, totalMessages: 0 } as unknown as CoworkSession;
  store.dispatch(coworkSlice.actions.setCurrentSession(session));
  const goal: CoworkGoal = {
    id: 'g',
    objective: 'Count',
    status: goalStatus,
    createdAt: 1,
    updatedAt: 1,
    tokensUsed: 0,
  };
  const onCommand = vi.fn();
  const container = document.body.appendChild(document.createElement('div'));
  const root = createRoot(container);
  await act(async () =>
    root.render(
      <Provider store={store}>
        <GoalBar goal={goal} disabled={false} onCommand={onCommand} onEdit={() => undefined} />
      </Provider>,
    ),
  );
  expect(container.querySelector('[role="status"]')!.getAttribute('aria-label')).toMatch(summary);
  await act(async () => {
    // Buttons are clicked in document order, which fixes the order of the expected commands:
    // resume, pause, clear. The edit button is clicked too, but calls `onEdit` and so leaves no
    // command.
    for (const button of container.querySelectorAll('button')) button.click();
  });
  expect(onCommand.mock.calls.flat()).toEqual([...commands, 'clear'].map(command => `/goal ${command}`));
  await act(async () => root.unmount());
  // The store is shared by all rows, so the session is taken out again.
  store.dispatch(coworkSlice.actions.setCurrentSession(null));
});
