// @vitest-environment happy-dom
import { prepareRoot } from '@support/testRoot';
import { installTestBridge } from '@support/windowBridge';
import { i18nService } from '@window/services/i18n';
import { onWindowEvent } from '@window/services/windowEvents';
import { act, type ComponentProps } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDirectoryResolver } from './links/localPaths';
import { MarkdownContent } from './MarkdownContent';

const FILES = ['/proj/.config/plan.txt', '/proj/a b.md'];
/**
 * Only the two listed files exist for the bridge, so any other path reports not_found and lets the
 * tests watch the fallback.
 */
const answer = (path: string) => (FILES.includes(path) ? { success: true } : { success: false, reason: 'not_found' });

const place = prepareRoot();
let calls: ReturnType<typeof installTestBridge>['calls'];
const toasts: unknown[] = [];
// Registered once for all tests, so the array is emptied before each one.
onWindowEvent('app:showToast', toast => toasts.push(toast));

beforeEach(() => {
  // A new bridge for each test makes the recorded calls start empty.
  ({ calls } = installTestBridge({
    'shell:openPath': answer,
    'shell:showItemInFolder': answer,
    'shell:openExternal': () => ({ success: true }),
  }));
  // The tests find buttons by their English labels.
  i18nService.setLanguage('en', { persist: false });
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  toasts.length = 0;
});
afterEach(() => {
  vi.restoreAllMocks();
});

const draw = (content: string, props: Partial<ComponentProps<typeof MarkdownContent>> = {}) =>
  place.draw(<MarkdownContent content={content} {...props} />);
/**
 * The async act also waits for promise work that the click starts, such as a second attempt after
 * the first path was not found.
 */
const click = (element: Element | undefined) => act(async () => (element as HTMLElement).click());
const linkOf = (text: string) => [...place.container.querySelectorAll('a')].find(link => link.textContent === text);
/**
 * Lists the first argument of each shell call in order, whether it opened a path, revealed it or
 * went to the browser.
 */
const asked = () => calls.filter(({ channel }) => channel.startsWith('shell:')).map(({ args: [first] }) => first);

test('links lead where they say: to files, to the browser, or nowhere', async () => {
  const resolveLocalFilePath = createDirectoryResolver('/proj');
  await draw('[file](<a b.md>) [web](https://example.com) [part](#part) [card](#artifact-1) [bad](javascript:x)', {
    resolveLocalFilePath,
  });
  await click(linkOf('file'));
  await click(linkOf('web'));
  expect(asked()).toEqual(['/proj/a b.md', 'https://example.com']);
  // The script link keeps its text but loses its target.
  expect(linkOf('bad')!.hasAttribute('href')).toBe(false);
  expect(linkOf('part')).toBeUndefined();
  // A link to a section becomes plain text, while the artifact link vanishes altogether, which
  // leaves the two spaces that stood around it.
  expect(place.container.textContent).toBe('file web part  bad');
});

test('a bare file name is looked for in the directory that was named before it', async () => {
  await draw('In [config](file:///proj/.config/):\n\n- [plan.txt](plan.txt)\n- [gone.txt](gone.txt)', {
    resolveLocalFilePath: createDirectoryResolver('/proj'),
    showRevealInFolderAction: true,
  });
  await click(linkOf('plan.txt'));
  // The base directory is tried first; only when that fails does the directory from the earlier
  // link get its turn.
  expect(asked()).toEqual(['/proj/plan.txt', '/proj/.config/plan.txt']);
  const reveal = place.container.querySelectorAll('[aria-label="Show in folder"]');
  // There are three links but two buttons: the one to the directory has none.
  expect(reveal).toHaveLength(2);
  await click(reveal[0]);
  // Revealing goes through the same two attempts as opening. The slice drops the two calls of the
  // click before.
  expect(asked().slice(2)).toEqual(['/proj/plan.txt', '/proj/.config/plan.txt']);
  expect(toasts).toEqual([]);

  await click(linkOf('gone.txt'));
  expect(asked().slice(4)).toEqual(['/proj/gone.txt', '/proj/.config/gone.txt']);
  // The toast comes only after both places have failed, and just once.
  expect(toasts).toHaveLength(1);
});

test('a long text is folded, unless it was read while it grew', async () => {
  // Long enough to be folded. The bold word tells the states apart: the folded preview shows the
  // source as plain text, so a strong element exists only when the markdown is rendered.
  const long = `**word** ${'x'.repeat(100_000)}`;
  const button = (text: string) =>
    [...place.container.querySelectorAll('button')].find(({ textContent }) => textContent === text);
  await draw(long);
  expect(place.container.querySelector('strong')).toBeNull();
  await click(button('Expand'));
  expect(place.container.querySelector('strong')).not.toBeNull();
  await click(button('Collapse'));
  expect(place.container.querySelector('strong')).toBeNull();

  // The new key forces a fresh component, whose expanded state starts from isGrowing. The next
  // draw uses the same key, so that state survives although the text is now long and no longer
  // grows.
  await place.draw(<MarkdownContent key="growing" content="**word**" isGrowing />);
  await place.draw(<MarkdownContent key="growing" content={long} />);
  expect(place.container.querySelector('strong')).not.toBeNull();
});
