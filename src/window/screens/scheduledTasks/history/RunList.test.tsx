// @vitest-environment happy-dom
import type { ScheduledTaskRun } from '@shared/scheduledTasks/records';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { RunList } from './RunList';

// Tells React that act is in use here; without it, React warns at each update.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

const runs = ['one', 'two', 'three', 'four'].map(
  id => ({ id, status: 'success', startedAt: '2030-01-01T09:00:00Z', durationMs: 1, summary: id }) as ScheduledTaskRun,
);

// Two runs are on view when more is asked for, so the focus is due at index 2, the run 'three',
// once the button has gone.
test('who asks for the last page by keyboard goes on where it begins', async () => {
  const container = document.body.appendChild(document.createElement('div'));
  const root = createRoot(container);
  const draw = (count: number, hasMore: boolean) =>
    act(async () =>
      root.render(
        <RunList runs={runs.slice(0, count)} filter={{}} hasMore={hasMore} onFilter={() => {}} onMore={() => {}} />,
      ),
    );
  await draw(2, true);
  const more = [...container.querySelectorAll('button')].at(-1)!;
  // Calling click() doesn't move the focus, so the keyboard user's focus has to be set first.
  more.focus();
  await act(async () => more.click());
  await draw(4, false);
  expect(document.activeElement).toBe(container.querySelectorAll('li button')[2]);
  await act(async () => root.unmount());
  container.remove();
});
