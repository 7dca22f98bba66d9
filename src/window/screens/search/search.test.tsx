/*
 * Runs the search dialog against a bridge that filters and pages 40 made-up tasks as the main
 * process would. Each test starts with the dialog drawn and its first page listed, and acts
 * through the field by typing and key events. The store supplies one agent's name and the current
 * session.
 */
import type { CoworkSessionSummary } from '@shared/cowork/records';
import { prepareRoot } from '@support/testRoot';
import { typeInto } from '@support/typeInto';
import { installTestBridge } from '@support/windowBridge';
import { i18nService } from '@window/services/i18n';
import { agentSlice } from '@window/state/agentSlice';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { act } from 'react';
import { Provider } from 'react-redux';
import { beforeEach, expect, test, vi } from 'vitest';
import { CoworkSearchModal } from './CoworkSearchModal';

const place = prepareRoot();
const onSelect = vi.fn();
const onClose = vi.fn();

/**
 * Odd tasks have "Login" in their title, so that query finds 20 of the 40. With `updatedAt` at 0
 * the age comes from `createdAt`, which puts task 3 three hours back.
 */
const tasks = Array.from(
  { length: 40 },
  (_, index) =>
    ({
      id: `t${index}`,
      title: index % 2 ? `Fix the Login ${index} (login)` : `Write ${index}`,
      status: index === 1 ? 'running' : 'idle',
      agentId: index === 3 ? 'helper' : 'main',
      createdAt: Date.now() - index * 3_600_000,
      updatedAt: 0,
    }) as CoworkSessionSummary,
);
/**
 * While this is set, answers to list requests wait for it.
 */
let answersSlowly: Promise<void> | undefined;

beforeEach(async () => {
  vi.clearAllMocks();
  i18nService.setLanguage('en', { persist: false });
  installTestBridge({
    'log:fromRenderer': () => undefined,
    'cowork:session:list': async ({ limit, offset, searchQuery = '' }) => {
      await answersSlowly;
      const found = tasks.filter(({ title }) => title.toLowerCase().includes(searchQuery.toLowerCase()));
      return { success: true, sessions: found.slice(offset, offset + limit), hasMore: found.length > offset + limit };
    },
  });
  store.dispatch(agentSlice.actions.setAgents([{ id: 'helper', name: 'My helper' }] as never));
  store.dispatch(coworkSlice.actions.setCurrentSession({ ...tasks[1]!, messages: [] } as never));
  await place.draw(
    <Provider store={store}>
      <CoworkSearchModal onSelect={onSelect} onClose={onClose} />
    </Provider>,
  );
  // The first page holds 30 of the 40 tasks, so one more page of 10 is left.
  await vi.waitFor(() => expect(rows()).toHaveLength(30));
});

const rows = () => [...document.querySelectorAll('[role="option"]')];
const activeRow = () => document.querySelector('[data-skin-search-result-active="true"]')?.textContent;
const field = () => document.querySelector('input')!;
async function press(...keys: string[]) {
  for (const key of keys) {
    await act(async () => field().dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })));
  }
}
const type = (text: string) => typeInto(field(), text);

test('tasks of all agents are found by their title, and picked by keyboard', async () => {
  expect(rows()[1]!.querySelector('[aria-label="Running"]')).not.toBeNull();
  expect(rows()[1]!.textContent).toContain('Open now');
  await type(' LOGIN ');
  expect(rows()).toHaveLength(30); // the old list stays
  await vi.waitFor(() => expect(rows()).toHaveLength(20));
  expect(rows()[1]!.textContent).toBe('Fix the Login 3 (login)My helper3h');
  // The title has the word twice, but the first place alone is marked, and in the title's own
  // case.
  expect([...rows()[1]!.querySelectorAll('mark')].map(({ textContent }) => textContent)).toEqual(['Login']);
  // Up at the first row stays there, and Down then leads to the second, which is task 3 as the
  // matches are 1, 3, 5 and so on.
  await press('ArrowUp', 'ArrowDown');
  expect(activeRow()).toContain('Login 3');
  await press('Enter');
  expect(onSelect).toHaveBeenCalledWith(tasks[3]);
  await press('Escape');
  expect(onClose).toHaveBeenCalled();
});

test('Enter right after the last letter picks what was typed, not what was listed before', async () => {
  await type('login 5');
  await press('Enter');
  // The list still answers the empty query here, so picking now would give task 0.
  expect(onSelect).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(onSelect).toHaveBeenCalledExactlyOnceWith(tasks[5]));
});

test('more tasks come at the end of the list, and none for a query that has been left', async () => {
  // From row 0, 29 steps lead to row 29, the last of the first page, which brings the other 10
  // tasks.
  for (let step = 0; step < 29; step += 1) await press('ArrowDown');
  await vi.waitFor(() => expect(rows()).toHaveLength(40));
  expect(activeRow()).toContain('Login 29');

  let answer = () => {};
  answersSlowly = new Promise(resolve => {
    answer = resolve;
  });
  await type('Write 2');
  // Longer than the delay of 150 ms after typing, so the request has gone out and waits when the
  // next query is typed.
  await new Promise(resolve => setTimeout(resolve, 200));
  await type('nothing like it');
  await new Promise(resolve => setTimeout(resolve, 200));
  answersSlowly = undefined;
  // Both waiting answers are let go together, and the later query has to decide what is shown.
  await act(async () => answer());
  await vi.waitFor(() => expect(document.body.textContent).toContain('No task has such a title'));
});
