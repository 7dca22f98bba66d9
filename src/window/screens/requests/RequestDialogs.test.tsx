// @vitest-environment happy-dom
import { typeInto } from '@support/typeInto';
import { installTestBridge } from '@support/windowBridge';
import { i18nService } from '@window/services/i18n';
import { CoworkUiEvent } from '@window/services/windowEvents';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { Provider } from 'react-redux';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MinimizedRequests } from './MinimizedRequests';
import { RequestDialogs } from './RequestDialogs';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let root: Root;
/**
 * The bridge reads this at each call, so a test can let one answer fail and the next one through.
 */
let accepts: boolean;
let bridge: ReturnType<typeof installTestBridge>;

beforeEach(async () => {
  // The clock is faked before the first render, because RequestPanel takes performance.now() when
  // it mounts and compares later keys and clicks with it. Promises are not faked, so answers still
  // arrive by themselves.
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout', 'clearTimeout'] });
  accepts = true;
  bridge = installTestBridge({ 'cowork:permission:respond': () => ({ success: accepts }) });
  i18nService.setLanguage('en', { persist: false });
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () =>
    root.render(
      <Provider store={store}>
        <MinimizedRequests />
        <RequestDialogs />
      </Provider>,
    ),
  );
});
afterEach(async () => {
  // Unmounting comes first: the dispatch below is outside act and must not meet mounted
  // components. The store outlives each test, so requests left in it would show up in the next
  // one.
  await act(async () => root.unmount());
  store.dispatch(coworkSlice.actions.clearPendingPermissions());
  document.body.replaceChildren();
  vi.useRealTimers();
});

const request = (requestId: string, toolName: string, toolInput: Record<string, unknown>) =>
  act(async () =>
    store.dispatch(coworkSlice.actions.enqueuePendingPermission({ sessionId: 's', requestId, toolName, toolInput })),
  );
/**
 * What went to the bridge, in order, including answers that it refused.
 */
const answers = () =>
  bridge.calls.filter(({ channel }) => channel === 'cowork:permission:respond').map(({ args }) => args[0]);
const press = (key: string, modifiers = {}) =>
  act(async () => {
    // The event starts at the focused element, as a real key would, and has to bubble because
    // React listens further up the tree. It types nothing by itself.
    const init = { key, bubbles: true, cancelable: true, ...modifiers };
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', init));
  });
const wait = (ms: number) => act(async () => vi.advanceTimersByTime(ms));
/**
 * Finds the first button that contains the text, since a label may be followed by a key number.
 * click() has a detail of 0, which RequestPanel takes for the keyboard, so its 400 ms for pointer
 * clicks do not apply.
 */
const click = (text: string) =>
  act(async () =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.includes(text))!.click(),
  );

test('nobody approves a command by typing on', async () => {
  await request('1', 'Bash', { command: 'rm -rf .', dangerLevel: 'destructive' });
  const { activeElement } = document;
  expect(activeElement?.getAttribute('role')).toBe('alertdialog');
  // The keys come at 0, 150, 300, 450 and 600 ms. Each falls within 400 ms of the one before,
  // which starts the period anew, so even the last two are held back although the dialog has been
  // open for longer than 400 ms.
  for (let typed = 0; typed < 5; typed++) {
    await press('Enter', { ctrlKey: true });
    await wait(150);
  }
  expect(answers()).toEqual([]);
  // Now 1000 ms, exactly 400 after the last key, which is enough for a key to count.
  await wait(250);
  accepts = false;
  await press('Enter', { ctrlKey: true });
  expect(document.body.textContent).toContain('rm -rf .'); // not delivered, so it still waits
  accepts = true;
  await click('Deny');
  expect(answers()).toMatchObject([
    { result: { behavior: 'allow' } },
    { requestId: '1', result: { behavior: 'deny' } },
  ]);
  expect(document.querySelector('[role="alertdialog"]')).toBeNull();
});

test('a double click answers only the request that the user has read', async () => {
  for (const id of ['1', '2']) await request(id, 'Bash', { command: `rm ${id}` });
  const clickAllow = (detail: number) => {
    const allow = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === 'Allow')!;
    return act(async () => allow.dispatchEvent(new MouseEvent('click', { detail, bubbles: true })));
  };
  await wait(400);
  await clickAllow(1);
  expect(document.querySelector('pre')?.textContent).toBe('rm 2');
  // The second dialog opens at 400 ms. The click at 550 is dropped, the one at 800 counts.
  await wait(150);
  await clickAllow(2);
  expect(answers()).toMatchObject([{ requestId: '1' }]);
  await wait(250);
  await clickAllow(1);
  expect(answers()).toMatchObject([{ requestId: '1' }, { requestId: '2' }]);
});

test('a dialog waits until nothing is typed, and a key that comes too late for it reaches the field', async () => {
  const field = document.body.appendChild(document.createElement('textarea'));
  const dialog = () => document.querySelector('[role="alertdialog"]');
  field.focus();
  await press('a');
  await request('1', 'Bash', { command: 'ls' });
  // 600 ms without a key are not enough for the dialog to open, and each key starts the wait
  // again; the 1000 ms after the loop are enough.
  for (let typed = 0; typed < 5; typed++) {
    expect(dialog()).toBeNull();
    expect(document.body.textContent).toContain('Look at the request');
    await wait(600);
    await press('a');
  }
  await wait(1000);
  expect(document.activeElement).toBe(dialog());
  // This key falls into the first 400 ms of the dialog, which closes before the key is typed, so
  // the focus is back in the field.
  await press('b');
  expect(document.activeElement).toBe(field);
  // While an input method composes, even a long pause does not open the dialog.
  field.dispatchEvent(new Event('compositionstart', { bubbles: true }));
  await wait(5000);
  expect(dialog()).toBeNull();
  field.dispatchEvent(new Event('compositionend', { bubbles: true }));
  await wait(2000);
  expect(document.activeElement).toBe(dialog());
  expect(answers()).toEqual([]);
});

test('a free answer that comes too late stands in the composer of its task', async () => {
  const questions = ['One?', 'Two?'].map(question => ({ question, options: [{ label: 'A' }] }));
  await request('1', 'AskUserQuestion', { questions });
  const field = document.querySelector<HTMLInputElement>('[role="alertdialog"] input')!;
  await typeInto(field, 'Neither');
  // The request goes without an answer, so the dialog unmounts and its cleanup moves the text to
  // the draft of session s.
  await act(async () => store.dispatch(coworkSlice.actions.dequeuePendingPermission({ requestId: '1' })));
  expect(store.getState().cowork.draftPrompts.s).toBe('Neither');
});

test('Enter sends a chosen option', async () => {
  const options = [{ label: 'A' }, { label: 'B' }, { label: 'C' }];
  await request('1', 'AskUserQuestion', { questions: [{ question: 'One?', options }] });
  await wait(400);
  // Nothing is chosen yet, so Enter on the panel has nothing to send.
  await press('Enter');
  expect(answers()).toEqual([]);
  // Number and Enter may follow at once: the waiting time is renewed only by keys that it holds
  // back.
  await press('3');
  await press('Enter');
  expect(answers()).toMatchObject([{ result: { updatedInput: { answers: { 'One?': 'C' } } } }]);
});

test('what was put aside keeps its choices and lets the next request through', async () => {
  const questions = ['One?', 'Two?'].map(question => ({ question, options: [{ label: 'A' }, { label: 'B' }] }));
  await request('1', 'AskUserQuestion', { questions });
  await request('2', 'AskUserQuestion', { questions: [questions[0]] });
  await wait(400);
  await press('2');
  await wait(220);
  expect(document.body.textContent).toContain('2 / 2');
  await press('Escape');
  await wait(1000);

  await click('B'); // two options: a button answers
  expect(answers()).toEqual([
    {
      requestId: '2',
      result: { behavior: 'allow', updatedInput: { questions: [questions[0]], answers: { 'One?': 'B' } } },
    },
  ]);
  // Listening starts before the dialog closes, or the event could pass unheard and the await below
  // would hang.
  const focusRequested = new Promise(resolve => addEventListener(CoworkUiEvent.FocusInput, resolve, { once: true }));
  await click('Answer the question');
  await wait(400);
  await press('1');
  await click('Answer');
  await wait(0);
  await focusRequested; // the button that brought the dialog back is gone
  expect(answers().at(-1)).toMatchObject({ result: { updatedInput: { answers: { 'One?': 'B', 'Two?': 'A' } } } });
});

test('an answer that is not complete leads back to the question that was passed over', async () => {
  const options = [{ label: 'A' }, { label: 'B' }];
  const questions = ['One?', 'Two?', 'Three?'].map(question => ({ question, subtitle: 'More', options }));
  await request('1', 'AskUserQuestion', { questions });
  await click('Next');
  for (let step = 2; step <= 3; step++) {
    await click('B');
    await wait(220);
  }
  await click('Answer');
  expect(answers()).toEqual([]);
  expect(document.querySelector('fieldset')?.getAttribute('aria-label')).toBe('One?');
  expect(document.body.textContent).not.toContain('More');
});

test('after the last of several requests the focus is back where it was', async () => {
  const field = document.body.appendChild(document.createElement('textarea'));
  field.focus();
  for (const id of ['1', '2', '3']) await request(id, 'Bash', { command: `rm ${id}` });
  for (const id of ['1', '2', '3']) {
    expect(document.querySelector('pre')?.textContent).toBe(`rm ${id}`);
    const deny = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === 'Deny')!;
    // The focused button goes away with its dialog, so the field has to be remembered across all
    // three as the place to return to.
    deny.focus();
    await act(async () => deny.click());
  }
  expect(document.activeElement).toBe(field);
});

test('the number keys answer a confirmation by the places of its buttons', async () => {
  const questions = [{ question: 'Delete them?', options: [{ label: 'Delete' }, { label: 'Keep' }] }];
  await request('1', 'AskUserQuestion', { questions });
  await wait(400);
  const buttons = [...document.querySelectorAll('footer button')].map(({ textContent }) => textContent);
  // Neither label matches a pattern of confirmMode, so the first option, Delete, is the primary
  // one. It stands last in the footer and gets 2, while the second option gets 1.
  expect(buttons).toEqual(['Keep1', 'Delete2']);
  await press('1');
  expect(answers()).toMatchObject([{ result: { updatedInput: { answers: { 'Delete them?': 'Keep' } } } }]);
});
