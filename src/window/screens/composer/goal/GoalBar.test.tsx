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

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

const { Running, Completed, Idle, Error: Failed } = CoworkSessionStatus;

test.each<[session: CoworkSessionStatus, goal: CoworkGoalStatus, summary: RegExp, command: string]>([
  [Running, 'active', /^In progress/, '/goal pause'],
  [Completed, 'active', /^In progress/, '/goal pause'],
  [Failed, 'active', /^Interrupted:/, '/goal resume'],
  [Idle, 'active', /^Interrupted:/, '/goal resume'],
  [Failed, 'paused', /^Paused/, '/goal resume'],
])('in a session that is "%s", a goal that is "%s" is shown as %s', async (status, goalStatus, summary, command) => {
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
  await act(async () => container.querySelectorAll('button')[1]!.click());
  expect(onCommand).toHaveBeenCalledExactlyOnceWith(command);
  await act(async () => root.unmount());
  store.dispatch(coworkSlice.actions.setCurrentSession(null));
});
