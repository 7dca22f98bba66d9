// @vitest-environment happy-dom
import { installTestBridge } from '@support/windowBridge';
import { act, type ComponentProps, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { formatElementChangeProperty, formatElementChangeValue, getImageLabel } from './attachments';
import { CodingOptimizationControl } from './composer/CodingOptimizationControl';
import { isWindowsDriveRoot } from './composer/FolderSelectorPopover';
import { ThinkingModeControl } from './composer/ThinkingModeControl';
import { Dialog } from './dialogs/Dialog';
import { Modal } from './dialogs/Modal';
import { ImagePreviewModal } from './files/ImagePreviewModal';
import { ToastHost } from './floating/ToastHost';
import { Tooltip } from './floating/Tooltip';
import { getFileTypeInfo } from './icons/fileTypes';
import { getProviderIcon } from './icons/providerIcons';

// React warns about updates within `act` where this flag is not set.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
let root: Root;
let container: HTMLElement;
/**
 * The asynchronous form of `act` also lets effects and settled promises finish, so the next
 * assertion sees the final drawing.
 */
const draw = (element: ReactNode) => act(async () => root.render(element));
/**
 * The `!` only quiets the types. A missing element still gives null, which the tests of closing
 * and of expiry look for.
 */
const find = (selector: string) => document.querySelector<HTMLElement>(selector)!;
const fire = (target: Element, ...events: Event[]) =>
  act(async () => events.forEach(event => void target.dispatchEvent(event)));
const mouse = (type: string, detail = 1) => new MouseEvent(type, { detail, bubbles: true });
/**
 * Cancelable, because one test marks an Escape as taken with `preventDefault`, which has no effect
 * on other events.
 */
const key = (name: string, shiftKey = false) =>
  new KeyboardEvent('keydown', { key: name, shiftKey, bubbles: true, cancelable: true });

beforeEach(() => {
  installTestBridge();
  // The labels expected below, such as `Close` and `Medium`, are the English ones.
  localStorage.setItem('crubel-language', 'en');
  container = document.body.appendChild(document.createElement('div'));
  root = createRoot(container);
});
afterEach(async () => {
  // The tree goes while fake timers may still be in place, so its effects clear their timers on
  // the clock that set them.
  await act(async () => root.unmount());
  container.remove();
  vi.useRealTimers();
});

test('a modal closes by a press that begins and ends on its backdrop', async () => {
  // `behind` listens on a React parent of the modal. React passes clicks up to such a parent even
  // out of a portal, so its count must stay at zero.
  const [onClose, behind, inside] = [vi.fn(), vi.fn(), vi.fn()];
  const show = (isOpen?: boolean) =>
    draw(
      // biome-ignore lint/a11y/noStaticElementInteractions: only listens
      // biome-ignore lint/a11y/useKeyWithClickEvents: only listens
      <div onClick={behind}>
        <Modal isOpen={isOpen} onClose={onClose} onClick={inside} overlayClassName="backdrop" className="panel">
          text
        </Modal>
      </div>,
    );
  // Without a value for `isOpen` the modal is open; only the `false` further down closes it.
  await show();
  const [backdrop, panel] = [find('.backdrop'), find('.panel')];
  await fire(panel, mouse('mousedown'), mouse('mouseup'), mouse('click'));
  // A press that begins in the panel and is let go over the backdrop, as happens when text is
  // selected, must not close the modal.
  await fire(panel, mouse('mousedown'));
  await fire(backdrop, mouse('mouseup'), mouse('click'));
  // It was opened by a double click.
  await fire(backdrop, mouse('mousedown', 2), mouse('mouseup', 2), mouse('click', 2));
  // Only the whole click in the panel has been counted, by `inside`. Neither the drag nor the
  // second click of a double click has closed anything.
  expect([onClose, behind, inside].map(spy => spy.mock.calls.length)).toEqual([0, 0, 1]);
  await fire(backdrop, mouse('mousedown'), mouse('mouseup'), mouse('click'));
  expect([onClose, behind].map(spy => spy.mock.calls.length)).toEqual([1, 0]);
  await show(false);
  expect(find('.backdrop')).toBeNull();
});

test('a dialog takes the focus, keeps it and gives it back', async () => {
  const onClose = vi.fn();
  const opener = container.appendChild(document.createElement('button'));
  opener.focus();
  const portal = document.createElement('div');
  // The dialog gets its own root beside the opener, since a first drawing into `container` would
  // clear the opener away. `afterEach` unmounts this root, because it reads the same variable.
  root = createRoot(container.appendChild(portal));
  await draw(
    <Dialog title="Title" onClose={onClose} actions={<button type="button">last</button>}>
      <input data-autofocus />
    </Dialog>,
  );
  opener.focus(); // as the button of a menu does when the menu closes
  // Focus that went to something outside has been brought back to the field in the dialog.
  expect(document.activeElement?.tagName).toBe('INPUT');
  const last = [...document.querySelectorAll('button')].at(-1)!;
  last.focus();
  // A dispatched Tab moves no focus by itself, so the step from the last button round to `Close`,
  // and the one back with Shift, are the dialog's own work.
  await fire(last, key('Tab'));
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Close');
  await fire(document.activeElement!, key('Tab', true));
  expect(document.activeElement).toBe(last);

  // An Escape that something else has already handled, as `preventDefault` tells, leaves the
  // dialog open.
  const taken = key('Escape');
  taken.preventDefault();
  await fire(last, taken);
  expect(onClose).not.toHaveBeenCalled();
  await fire(last, key('Escape'));
  expect(onClose).toHaveBeenCalledTimes(1);
  await draw(null);
  // The opener had the focus before the dialog was drawn, so it has it again afterwards.
  expect(document.activeElement).toBe(opener);
});

test('a picture over the window bears the first name that says something, and Escape closes it', async () => {
  const onClose = vi.fn();
  // The name is blank, so the title is taken, without the space at its end.
  await draw(<ImagePreviewModal image={{ src: 'data:,', name: ' ', title: 'Sunset ' }} onClose={onClose} />);
  expect(find('[role="dialog"]').getAttribute('aria-label')).toBe('Sunset');
  // The key goes to the body, so it has to be heard even when the focus is not in the picture.
  await fire(document.body, key('Escape'));
  expect(onClose).toHaveBeenCalledTimes(1);
});

test('the coding mode is changed once at a time, and its switch keeps the focus meanwhile', async () => {
  // Each change stays pending until the test calls its resolver, which leaves time for a second
  // press.
  const answers: ((changed: boolean) => void)[] = [];
  const onChange = vi.fn(() => new Promise(resolve => answers.push(resolve)));
  await draw(<CodingOptimizationControl enabled onChange={onChange} />);
  const button = container.querySelector('button')!;
  for (let press = 0; press < 2; press += 1) await act(async () => button.click());
  // The first press asks for `false`, as the control was enabled, and the second is dropped
  // because no answer has come yet. The button is not disabled meanwhile, since a disabled one
  // cannot hold the focus.
  expect([onChange.mock.calls, button.disabled]).toEqual([[[false]], false]);
  await act(async () => answers[0]!(true));
  // With the first change answered, a press counts again.
  await act(async () => button.click());
  expect(onChange).toHaveBeenCalledTimes(2);
});

test('a tooltip waits, and says nothing to who leaves before', async () => {
  vi.useFakeTimers();
  await draw(<Tooltip content="hint">text</Tooltip>);
  const wrapper = container.querySelector('span')!;
  const pass = (milliseconds: number) => act(async () => vi.advanceTimersByTime(milliseconds));
  const tooltip = () => find('[role="tooltip"]')?.textContent;
  // Both events are used twice, which the DOM allows once a dispatch has ended.
  const [over, move] = ['pointerover', 'pointermove'].map(type => new PointerEvent(type, { bubbles: true }));
  await fire(wrapper, over!);
  // The pointer is over the text but has not moved, so even 1,000 ms bring no tooltip.
  await pass(1_000);
  expect(tooltip()).toBeUndefined();
  await fire(wrapper, move!);
  // One millisecond short of the 400 that the last part waits. Leaving now must cancel the
  // tooltip, not just delay it.
  await pass(399);
  await fire(wrapper, new PointerEvent('pointerout', { bubbles: true }));
  await pass(1_000);
  expect(tooltip()).toBeUndefined();
  await fire(wrapper, over!, move!);
  await pass(400);
  expect(tooltip()).toBe('hint');
});

test('one toast at a time, errors for longer', async () => {
  vi.useFakeTimers();
  await draw(<ToastHost />);
  const toast = () => find('[role="status"]')?.textContent;
  const raise = (detail: unknown) => fire(window as never, new CustomEvent('app:showToast', { detail }));
  await raise('first');
  // The second toast takes the place of the first. As an error it lasts 8,000 ms: it is still
  // there at 7,999 and gone one later.
  await raise({ error: 'second' });
  expect(toast()).toBe('second');
  await act(async () => vi.advanceTimersByTime(7_999));
  expect(toast()).toBe('second');
  await act(async () => vi.advanceTimersByTime(1));
  expect(toast()).toBeUndefined();
});

type ThinkingProps = ComponentProps<typeof ThinkingModeControl>;

// Each row draws the control with its first props, then with the second ones laid over them, and
// ends with the text expected after that. The explicit `initialLevel: undefined` is needed, as the
// spread would otherwise keep `high`.
test.each<[string, Partial<ThinkingProps>, Partial<ThinkingProps>, string | undefined]>([
  ['opus at high becomes on', { initialLevel: 'high' }, { model: { id: 'vorlo-5.2', supportsThinking: true } }, 'On'],
  ['opus at minimal becomes off', { initialLevel: 'minimal' }, { model: { id: 'vorlo-5.2' } }, 'Thinking: off'],
  ['adaptive becomes medium', { initialLevel: 'adaptive' }, { model: { id: 'deepseek-v4-pro' } }, 'Medium'],
  ['another session brings its own', { initialLevel: 'high' }, { sessionId: 'b', initialLevel: 'low' }, 'Low'],
  [
    'another session without one',
    { initialLevel: 'high' },
    { sessionId: 'b', initialLevel: undefined },
    'Thinking: off',
  ],
  ['a model that cannot think', {}, { model: { id: 'plain' } }, undefined],
])('thinking level: %s', async (_, first, then, expected) => {
  const props: ThinkingProps = { sessionId: 'a', model: { id: 'claude-opus-4-7' }, patchSession: vi.fn() };
  await draw(<ThinkingModeControl {...props} {...first} />);
  // The same root draws the control again, so its state from the first drawing is kept and has to
  // adapt to the new props.
  await draw(<ThinkingModeControl {...props} {...first} {...then} />);
  // A control that draws nothing has no text, which becomes the `undefined` of the last row.
  expect(container.textContent || undefined).toBe(expected);
  // A level that was adapted to another model or session is only shown, not written to the
  // session.
  expect(props.patchSession).not.toHaveBeenCalled();
});

test('names and marks of files, providers and pictures', () => {
  // The case of an ending does not matter. A dot at the very end, or in the name of a folder,
  // makes no ending, so `ends.` and `my.dir/file` are plain files.
  const names = ['a.TXT', 'b.tar.gz', '.env', 'Makefile', 'ends.', 'my.dir/file', 'photo.JPG', 'clip.vtt'];
  expect(names.map(name => getFileTypeInfo(name).label)).toEqual(
    ['Text', 'Archive', 'Text', 'File', 'File', 'File', 'Image', 'VTT'], //
  );
  expect(getProviderIcon('custom_3')).toBe(getProviderIcon(''));
  expect(getProviderIcon('deepseek')).not.toBe(getProviderIcon(''));
  // A blank name still comes before the title and leads to `Picture`. The title is used, trimmed,
  // when there is no name.
  expect([getImageLabel({ name: '  ', title: 'x' }), getImageLabel({ title: ' x ' })]).toEqual(['Picture', 'x']);
  expect([formatElementChangeProperty('backgroundColor'), formatElementChangeValue(0)]).toEqual([
    'background-color',
    '0',
  ]);
  // A drive letter counts in either case and with or without its backslash, but not with a folder
  // after it.
  expect(['D:\\', 'd:', 'D:\\work', '/'].map(isWindowsDriveRoot)).toEqual([true, true, false, false]);
});
