// @vitest-environment happy-dom
import type { CoworkMessage } from '@shared/cowork/records';
import type { SubagentRunSummary } from '@shared/cowork/subagents';
import { installTestBridge } from '@support/windowBridge';
import { loadSubagentRuns } from '@window/services/cowork/subagents';
import { i18nService } from '@window/services/i18n';
import { store } from '@window/state/store';
import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { Provider } from 'react-redux';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { formatDuration } from './duration';
import { EarlierSpawnLinks, LinkedSession, SpawnLink } from './SpawnLinks';
import { SubagentTab } from './SubagentTab';

// Tells React that updates here are wrapped in `act`; without it React warns about the
// environment.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

const MINUTE = 60_000;

let root: Root;
/**
 * The bridge handlers read `runs` and `history` at each call, so a test can assign new values and
 * load again.
 */
let runs: SubagentRunSummary[];
let history: CoworkMessage[];

/**
 * By default a helper is done and took from 0 to one minute, which the list shows as "1m". The
 * label serves as id too.
 */
const run = (label: string, fields: Partial<SubagentRunSummary> = {}): SubagentRunSummary => ({
  id: label,
  label,
  task: `Task of ${label}`,
  status: 'done',
  createdAt: 0,
  endedAt: MINUTE,
  ...fields,
});

beforeEach(async () => {
  i18nService.setLanguage('en', { persist: false });
  runs = [run('Ann'), run('Bob', { status: 'running', endedAt: null }), run('Cleo', { status: 'error' })];
  history = [];
  installTestBridge({
    'cowork:subagent:list': ({ parentSessionId }) => ({ success: true, runs: parentSessionId === 's' ? runs : [] }),
    'cowork:subagent:history': () => ({ success: true, messages: history }),
  });
  // The store is shared by all tests here. Going through a session without helpers first clears
  // away what an earlier test has loaded.
  await loadSubagentRuns('none');
  await loadSubagentRuns('s');
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(async () => {
  // Unmounting comes before the container is removed, so that the effects are cleaned up while
  // their elements still exist.
  await act(async () => root.unmount());
  document.body.replaceChildren();
});

/**
 * The session given here is what lets the links appear at all, since they draw nothing without
 * one. A second call in the same test replaces the content of the same root.
 */
const draw = (content: ReactNode) =>
  act(async () =>
    root.render(
      <Provider store={store}>
        <LinkedSession value="s">{content}</LinkedSession>
      </Provider>,
    ),
  );
/**
 * `textContent` joins the parts without spaces: "A", "Ann", "Task of Ann" and "1m" become
 * "AAnnTask of Ann1m".
 */
const buttons = () => [...document.querySelectorAll('button')].map(({ textContent }) => textContent);
const press = (text: string) =>
  act(async () =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.includes(text))!.click(),
  );

test('a call links to its helper, and the panel opens on it', async () => {
  await draw(<SpawnLink toolCallId="Bob" isAnswered />);
  await press('Bob');
  expect(store.getState().artifact.activeSpecialTabBySession.s).toBe('subagents');
  // The tab replaces the link, and the selection comes along in the store. As the history is
  // empty, Bob's task is shown as his first message.
  await draw(<SubagentTab />);
  expect(document.body.textContent).toContain('Task of Bob');
  expect(document.body.textContent).not.toContain('Ann');
});

test('the helpers stand by their state, with the time that they took', async () => {
  await draw(<SubagentTab />);
  const headings = [...document.querySelectorAll('h3')].map(({ textContent }) => textContent);
  expect(headings).toEqual(['At work', 'Done', 'Not finished']);
  // Bob was listed second but comes first, because the section for running helpers leads.
  expect(buttons()).toEqual(['BBobTask of BobWorking', 'AAnnTask of Ann1m', 'CCleoTask of Cleo1m']);
});

test('a turn whose beginning is not loaded links to the helpers that were started there', async () => {
  // The loaded part begins at 1.5 minutes. 'before' had ended at 1 and 'later' began at 2, so just
  // 'across', from 0 to 3, spans that moment.
  runs = [run('before'), run('across', { endedAt: 3 * MINUTE }), run('later', { createdAt: 2 * MINUTE })];
  await loadSubagentRuns('s');
  await draw(<EarlierSpawnLinks loadedFrom={1.5 * MINUTE} />);
  expect(buttons()).toEqual(['across']);
});

test('the list stays when it cannot be loaded again', async () => {
  installTestBridge({ 'cowork:subagent:list': () => ({ success: false, error: 'busy' }) });
  await loadSubagentRuns('s');
  // The empty objects match any helper; together with the first they demand that three are still
  // there.
  expect(store.getState().subagent).toMatchObject({ isLoading: false, runs: [{ id: 'Ann' }, {}, {}] });
});

test('the helpers of a session that was left meanwhile are dropped', async () => {
  // The second load starts before the first is answered, so the answer for 's' arrives when
  // 'other' is already the current session.
  await Promise.all([loadSubagentRuns('s'), loadSubagentRuns('other')]);
  expect(store.getState().subagent).toMatchObject({ sessionId: 'other', runs: [] });
});

// Parts of a unit are dropped, not rounded: 90 seconds are "1m" and 36 hours are "1d". An end
// before the start counts as zero.
test.each([
  [59_999, '59s'],
  [90_000, '1m'],
  [3_599_000, '59m'],
  [60 * MINUTE, '1h'],
  [36 * 60 * MINUTE, '1d'],
  [-5, '0s'],
])('%i ms are %s', (elapsed, text) => {
  expect(formatDuration(1000, 1000 + elapsed)).toBe(text);
});
