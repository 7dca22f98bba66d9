// @vitest-environment happy-dom
import type { CoworkMessage } from '@shared/cowork/records';
import type { SkillRecord } from '@shared/skills/records';
import { prepareRoot } from '@support/testRoot';
import { installTestBridge } from '@support/windowBridge';
import { i18nService } from '@window/services/i18n';
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { UserMessageItem } from './UserMessageItem';

const place = prepareRoot();
let calls: ReturnType<typeof installTestBridge>['calls'];
/**
 * Read by the clipboard handler when it is called, so a test can still change it after drawing.
 */
let canCopy: boolean;
beforeEach(() => {
  canCopy = true;
  ({ calls } = installTestBridge({
    'log:fromRenderer': () => undefined,
    'clipboard:writeText': () => ({ success: canCopy }),
  }));
  // The tests look for English texts such as 'Copy' and 'Goal'.
  i18nService.setLanguage('en', { persist: false });
});
// The copy test uses fake timers and spies, which would otherwise carry over into later tests.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const skill = { id: 'write', name: 'Writing', description: 'Writes well' } as SkillRecord;
const draw = (content: string, metadata: CoworkMessage['metadata'] = {}) => {
  const message: CoworkMessage = { id: 'u', type: 'user', timestamp: 0, content, metadata };
  return place.draw(<UserMessageItem message={message} skills={[skill]} />);
};
const find = (selector: string) => place.container.querySelector<HTMLElement>(selector);

test('a message is shown as it was written, but for lines that are a picture', async () => {
  await draw('**one**\ntwo\n![a](localfile:///a.png)\n![b](localfile:///b.png)\n\nthree ![c](localfile:///c.png)');
  const bubble = find('.rounded-2xl')!;
  // A block with a picture is represented by its address, any other by its trimmed text. The third
  // picture shares its line with a word, so it stays as written.
  const blocks = [...bubble.children].map(block => block.querySelector('img')?.src ?? block.textContent?.trim());
  expect(blocks).toEqual([
    '**one**\ntwo',
    'localfile:///a.png',
    'localfile:///b.png',
    'three ![c](localfile:///c.png)',
  ]);
});

test('kits and skills stand below it, those without a name by their id', async () => {
  // The blank name forces the fallback to the id. The skill 'gone' is not among those passed in
  // and must get no badge.
  const kitReferences = [{ id: 'office', name: ' ', uri: 'kit://office' }] as never;
  await draw('Go', { skillIds: ['write', 'gone'], kitReferences });
  expect(
    [...place.container.querySelectorAll('[title]')].map(({ title, textContent }: any) => [title, textContent]),
  ).toEqual([
    ['kit://office', '@office'],
    ['Writes well', 'Writing'],
  ]);
});

test('a goal shows its objective and what it is', async () => {
  await draw('/goal Count the lines', { goalSetting: { action: 'start', objective: 'Count the lines' } });
  // The anchor makes sure that no '/goal' stands before the objective.
  expect(place.container.textContent).toMatch(/^Count the linesGoal/);
});

test('its copy button tells whether it has worked', async () => {
  // Has to come before the click, so that the timer that ends the confirmation is a fake one and
  // can be moved on by two seconds.
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  await draw('Go');
  const copy = () => act(async () => find('[aria-label="Copy"]')!.click());
  const isConfirmed = () => !!find('[aria-label="Copy"] .text-success');
  await copy();
  expect(isConfirmed()).toBe(true);
  await act(async () => vi.advanceTimersByTime(2000));
  expect(isConfirmed()).toBe(false);

  // The bridge, the browser clipboard and execCommand all have to fail, or one of them could still
  // make the copy succeed.
  canCopy = false;
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('denied'));
  document.execCommand = () => false;
  await copy();
  expect(isConfirmed()).toBe(false);
  // The failure must be the last call over the bridge, with its level and the tag from COPY_LOG as
  // the first arguments.
  expect(calls.at(-1)?.args.slice(0, 2)).toEqual(['warn', 'UserMessageItem']);
});
