// @vitest-environment happy-dom
import { ModelThinkingLevel } from '@shared/providers/thinkingProfiles';
import { installTestBridge } from '@support/windowBridge';
import { parseHomeFolders, withChosenFolder } from '@window/services/homeFolders';
import { onWindowEvent } from '@window/services/windowEvents';
import type { CoworkDraftAttachment } from '@window/state/cowork/records';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { withoutSent } from './draft/draft';
import { recallThinkingLevel, rememberThinkingLevel } from './draft/thinkingLevels';
import { takeFiles } from './files/intake';
import { summarizePromptShape } from './submit/preparePayload';
import { closeSteerInput, openSteerInput } from './submit/useSteerInput';
import { findMentionBefore } from './text/promptKeys';
import { isComposingKey, isSendCombination } from './text/sendKey';

// Thinking levels are kept in local storage and would otherwise carry over between tests.
beforeEach(() => localStorage.clear());

/**
 * Modifiers are found by name within the string, so "Ctrl+Shift" sets both flags and an empty
 * string sets none.
 */
const press = (modifiers = '') => ({
  key: 'Enter',
  keyCode: 13,
  isComposing: false,
  shiftKey: modifiers.includes('Shift'),
  ctrlKey: modifiers.includes('Ctrl'),
  metaKey: modifiers.includes('Meta'),
  altKey: modifiers.includes('Alt'),
});

// "Ctrl+Enter" means the Cmd key on a Mac, where Ctrl itself then doesn't send. An empty setting
// turns sending by key off, while an unknown one such as "F5" acts like "Enter".
test.each([
  // setting, what sends on a Mac, what sends elsewhere
  ['', [], []],
  ['Enter', [''], ['']],
  ['Shift+Enter', ['Shift'], ['Shift']],
  ['Ctrl+Enter', ['Meta'], ['Ctrl']],
  ['Alt+Enter', ['Alt'], ['Alt']],
  ['F5', [''], ['']],
])('with the send shortcut "%s" only its own combination sends', (shortcut, onMac, elsewhere) => {
  // The pairs at the end are expected in no row: an extra modifier must keep a shortcut from
  // matching.
  const combinations = ['', 'Shift', 'Ctrl', 'Meta', 'Alt', 'Ctrl+Shift', 'Meta+Alt'];
  const sending = (isMac: boolean) => combinations.filter(name => isSendCombination(press(name), shortcut, isMac));
  expect([sending(true), sending(false)]).toEqual([onMac, elsewhere]);
});

test('an Enter that belongs to an input method is known by either sign', () => {
  // 229 is the key code that browsers give for a key the input method is handling, even where
  // `isComposing` is false.
  const signs = [press(), { ...press(), isComposing: true }, { ...press(), keyCode: 229 }];
  expect(signs.map(isComposingKey)).toEqual([false, true, true]);
});

// The sent text is taken out once, even where something was typed into its middle, as in
// "hel(wait)lo". If only a part of it is left, as in "hel", that part goes too.
test.each([
  // in the composer, sent, what stays
  ['hello', 'hello', ''],
  ['hello and more', 'hello', ' and more'],
  ['oh, hello', 'hello', 'oh, '],
  ['hel(wait)lo', 'hello', '(wait)'],
  ['hel', 'hello', ''],
  ['aaa', 'aa', 'a'],
  ['', 'hello', ''],
  ['something else', '', 'something else'],
])('of "%s", after "%s" was sent, "%s" stays', (current, sent, rest) => {
  expect(withoutSent(current, sent)).toBe(rest);
});

// The columns are the text, the caret and the expected start. An undefined caret falls back to the
// end of the text. One space after the mention is allowed, two are not, and a number is required.
// In the last row, caret 5 stands just behind that one space.
test.each([
  ['看 @图片2 ', undefined, 2],
  ['@视频12', undefined, 0],
  ['@图片2  ', undefined, undefined],
  ['@图片', undefined, undefined],
  ['@picture1', undefined, undefined],
  ['@音频1 and', 5, 0],
])('a mention before the caret is found in "%s"', (text, caret = text.length, start) => {
  expect(findMentionBefore(text, caret)).toBe(start);
});

test('text moves between the running turn and the next one, and none is lost', () => {
  // Opening moves the draft into the steer text, after a blank line if something is there already.
  expect(openSteerInput({ draft: 'use tabs', steer: '' })).toEqual({ draft: '', steer: 'use tabs' });
  expect(openSteerInput({ draft: 'use tabs', steer: 'old' })).toEqual({ draft: '', steer: 'old\n\nuse tabs' });
  // A draft of mere spaces counts as empty, so the unsent text may take its place. In the next
  // case the draft has words, and both texts stay where they are.
  expect(closeSteerInput({ draft: ' ', steer: 'unsent' })).toEqual({ draft: 'unsent', steer: '' });
  expect(closeSteerInput({ draft: 'next', steer: 'unsent' })).toEqual({ draft: 'next', steer: 'unsent' });
  expect(closeSteerInput({ draft: 'next', steer: '' })).toEqual({ draft: 'next', steer: '' });
});

test('folders: each agent has its own, the last eight are listed, and nonsense counts as nothing', () => {
  let folders = parseHomeFolders(null);
  // Choosing folder 2 again moves it to the front instead of listing it twice. Folder 1 dropped
  // out when the ninth came, and folder 3 goes when "/o" is added, which leaves eight.
  for (const number of [1, 2, 3, 4, 5, 6, 7, 8, 9, 2]) folders = withChosenFolder(folders, 'main', `/f${number}`);
  folders = withChosenFolder(folders, 'other', '/o');
  expect(folders.byAgent).toEqual({ main: '/f2', other: '/o' });
  expect(folders.recent).toEqual(['/o', '/f2', '/f9', '/f8', '/f7', '/f6', '/f5', '/f4']);
  expect(parseHomeFolders(JSON.stringify(folders))).toEqual(folders);
  // Broken JSON, JSON of another type, and the right keys with wrong values all have to end in the
  // empty result without throwing.
  for (const text of ['{', '7', 'null', '[]', '{"recent":{"a":1},"byAgent":{"main":7}}']) {
    expect(parseHomeFolders(text)).toEqual({ byAgent: {}, recent: [] });
  }
});

test('thinking levels of the last two hundred sessions are known', () => {
  // Counts from 0 to 200, which makes 201 sessions, one too many, so the oldest, `s0`, is
  // forgotten.
  for (let number = 0; number <= 200; number += 1) rememberThinkingLevel(`s${number}`, ModelThinkingLevel.High);
  rememberThinkingLevel('s1', ModelThinkingLevel.Low);
  expect(['s0', 's1', 's200'].map(recallThinkingLevel)).toEqual([undefined, 'low', 'high']);
  // Valid JSON with an unknown level and an entry that isn't a pair: neither may be returned or
  // cause an error.
  localStorage.setItem('crubel-thinking-levels', '[["s1","loud"],null]');
  expect(recallThinkingLevel('s1')).toBeUndefined();
});

test('a prompt is described without its words', () => {
  expect(summarizePromptShape('')).toBe('chars=0, lines=0, blankLines=0, orderedListLines=0');
  // Only " 1. this" and "3. more" count as list lines. "2.that" has no space after its dot.
  expect(summarizePromptShape('Do:\n 1. this\n\n2.that\n3. more')).toBe(
    'chars=28, lines=5, blankLines=1, orderedListLines=2',
  );
});

test('dropped and pasted files join the draft in their order, each in the best form there is', async () => {
  const png = 'data:image/png;base64,AAAA';
  // An image that can't be read still joins the draft, as a plain path without data.
  const read = (path: string) => (path.includes('broken') ? { success: false } : { success: true, dataUrl: png });
  // The failed save of "full.png" shows what happens to an image that has neither a path nor a
  // saved copy.
  const save = vi.fn(({ fileName }) =>
    fileName === 'full.png' ? { success: false } : { success: true, path: `/scratch/${fileName}` },
  );
  installTestBridge({
    'dialog:statFile': path => ({ success: true, isDirectory: path.endsWith('folder'), isFile: true }),
    'dialog:readFileAsDataUrl': read,
    'dialog:saveInlineFile': save,
  });
  const { dialog } = window.desktopBridge;
  const withoutPath = ['clip.png', 'full.png', 'clip.txt'];
  vi.stubGlobal('desktopBridge', {
    ...window.desktopBridge,
    dialog: {
      ...dialog,
      // An empty path stands for a file that isn't on disk, such as a pasted one, and makes the
      // intake save it first.
      getPathForFile: async ({ name }: File) => (withoutPath.includes(name) ? '' : `/files/${name}`),
    },
  });
  const types: Record<string, string> = { png: 'image/png', txt: 'text/plain' };
  // "folder" has no extension, so its type is looked up under undefined and the file gets none.
  const files = ['a.png', 'folder', 'broken.png', 'b.txt', ...withoutPath].map(
    name => new File(['x'], name, { type: types[name.split('.')[1]!] }),
  );
  const take = async (modelSupportsImage: boolean) => {
    const taken: CoworkDraftAttachment[] = [];
    await takeFiles(files, { modelSupportsImage, cwd: '/task', add: attachment => taken.push(attachment) });
    // Turns each attachment into a short line of its path and the marks that apply. The pattern
    // cuts what follows the last colon, so the inline path can be compared without its final part.
    return taken.map(({ path, isImage, isDirectory, dataUrl }) =>
      [path.replace(/:[^:]*$/, ''), isImage && 'image', isDirectory && 'folder', dataUrl && 'data']
        .filter(Boolean)
        .join(' '),
    );
  };

  expect(await take(true)).toEqual([
    '/files/a.png image data',
    '/files/folder folder',
    '/files/broken.png',
    '/files/b.txt',
    '/scratch/clip.png image data',
    'inline:full.png image data',
    '/scratch/clip.txt',
  ]);
  // The base64 text is the single letter "x" that every test file contains.
  expect(save).toHaveBeenCalledWith({ dataBase64: 'eA==', fileName: 'clip.png', mimeType: 'image/png', cwd: '/task' });
  const toasts: unknown[] = [];
  // Listens only from here on, so the toasts all belong to the second run. The returned function
  // ends the listening after the test.
  onTestFinished(onWindowEvent('app:showToast', toast => toasts.push(toast)));
  // Without image support no picture data is kept, so "full.png" has no form left to be added in
  // and is reported by a toast instead.
  expect(await take(false)).toEqual([
    '/files/a.png',
    '/files/folder folder',
    '/files/broken.png',
    '/files/b.txt',
    '/scratch/clip.png',
    '/scratch/clip.txt',
  ]);
  expect(toasts).toEqual([{ error: 'The file "full.png" could not be added' }]);
});
