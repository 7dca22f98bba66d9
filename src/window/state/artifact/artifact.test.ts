/*
 * Tests the artifact slice by sending lists of actions through its reducer and looking at the
 * resulting state. Small helpers build records and actions for one session, and each run begins
 * with a fresh initial state, so the cases don't depend on each other. The cases cover which
 * duplicate stays listed, how preview tabs follow their artifacts, and what the panel shows when
 * tabs are closed.
 */
import type { Artifact } from '@window/services/artifacts/artifact';
import { expect, test } from 'vitest';
import { artifactSlice, getShownSpecialTab } from '.';

const { reducer, actions } = artifactSlice;
const sessionId = 's';

/**
 * Records share one message and have no content by default, so cases about several messages or
 * loaded content must say so in the fields.
 */
function artifact(id: string, fields: Partial<Artifact> = {}): Artifact {
  return { id, messageId: 'm', sessionId, type: 'markdown', title: id, content: '', createdAt: 0, ...fields };
}

type Action = Parameters<typeof reducer>[1];
/**
 * No reducer handles "start", so that first call with an undefined state returns the initial one.
 */
const run = (...steps: Action[]) => steps.reduce(reducer, reducer(undefined, { type: 'start' }));
const add = (id: string, fields: Partial<Artifact> = {}) =>
  actions.addArtifact({ sessionId, artifact: artifact(id, fields) });
const open = (artifactId: string) => actions.openArtifactPreviewTab({ sessionId, artifactId });
/**
 * The tab id must have the same form as the one from getPreviewTabId.
 */
const close = (artifactId: string) => actions.closeArtifactPreviewTab({ sessionId, tabId: `preview-${artifactId}` });

const image = { type: 'image' } as const;
const html = { type: 'html', filePath: '/w/a.html' } as const;

// The last column lists id:content in order, so "a: b:" means two records without content. For the
// file found twice, b replaces a because it has content, then c is dropped because it has none and
// the same contentVersion, which leaves "b:x".
test.each<[string, Action[], string]>([
  ['loaded content against an empty record', [add('a', { content: 'x' }), add('a')], 'a:x'],
  ['a file that was read again', [add('a', { content: 'x' }), add('a', { contentVersion: 2 })], 'a:'],
  ['one file found twice', [add('a', html), add('b', { ...html, content: 'x' }), add('c', html)], 'b:x'],
  ['one file in two messages', [add('a', html), add('b', { ...html, messageId: 'n' })], 'a: b:'],
  [
    'a picture and its saved copy',
    [add('a', { ...image, content: 'u' }), add('b', { ...image, filePath: '/w/b.png', remoteUrl: 'u' })],
    'b:',
  ],
  [
    'a saved picture and its address',
    [add('b', { ...image, filePath: '/w/b.png', remoteUrl: 'u' }), add('a', { ...image, content: 'u' })],
    'b:',
  ],
  ['one address twice', [add('a', { ...image, content: 'u' }), add('b', { ...image, content: 'u' })], 'b:u'],
])('lists %s', (_name, steps, listed) => {
  const artifacts = run(...steps).artifactsBySession[sessionId]!;
  expect(artifacts.map(({ id, content }) => `${id}:${content}`).join(' ')).toBe(listed);
});

// The replacement has another id, so the tab, the active tab id and the selection all have to
// change together.
test('a tab follows its artifact to the better record', () => {
  const state = run(add('a', html), open('a'), add('b', { ...html, content: 'x' }));
  expect(state.previewTabsBySession[sessionId]).toMatchObject([{ id: 'preview-b', artifactId: 'b' }]);
  expect([state.activePreviewTabIdBySession[sessionId], state.selectedArtifactId]).toEqual(['preview-b', 'b']);
});

// The second record is of another message and is therefore appended. It is opening b that moves
// the existing tab, instead of adding a second one.
test('a file that a later answer names again keeps its tab', () => {
  const again = add('b', { ...html, messageId: 'n', createdAt: 1 });
  const state = run(add('a', html), open('a'), again, open('b'));
  expect(state.previewTabsBySession[sessionId]).toMatchObject([{ id: 'preview-b', artifactId: 'b' }]);
});

// Closing b at position 1 lets c move up into that position. Closing c at position 2 leaves no tab
// there, so the last remaining one, b, is taken.
test.each([
  ['b', 'c'],
  ['c', 'b'],
])('closing the active tab %s activates %s', (closed, active) => {
  const added = ['a', 'b', 'c'].flatMap(id => [add(id), open(id)]);
  // Opening the tab once more makes it the active one, since c was opened last.
  const state = run(...added, open(closed), close(closed));
  expect(state.selectedArtifactId).toBe(active);
});

// Opening a twice makes one tab, so a single close empties the list. Only the selection goes, and
// the panel stays open.
test('the last tab leaves an open panel without a selection', () => {
  const state = run(add('a'), open('a'), open('a'), close('a'));
  expect(state.previewTabsBySession[sessionId]).toEqual([]);
  expect([state.selectedArtifactId, state.panelOpenBySession[sessionId]]).toEqual([null, true]);
});

test('a new list takes the tabs of what is gone', () => {
  const list = actions.setSessionArtifacts({ sessionId, artifacts: [artifact('a'), artifact('c')] });
  // The active tab b is missing from the new list, so the first remaining tab takes over.
  const state = run(...['a', 'b', 'c'].flatMap(id => [add(id), open(id)]), open('b'), list);
  expect(state.previewTabsBySession[sessionId]!.map(tab => tab.artifactId)).toEqual(['a', 'c']);
  expect(state.selectedArtifactId).toBe('a');
});

test('the panel opens and closes for its session, within its bounds', () => {
  expect(run(actions.togglePanel({ sessionId })).panelOpenBySession[sessionId]).toBe(true);
  // Both actions name a session, so isPanelOpen keeps its initial false.
  expect(run(actions.activateArtifactFileListTab({ sessionId }), actions.closePanel({ sessionId }))).toMatchObject({
    panelOpenBySession: { s: false },
    isPanelOpen: false,
  });
  const widths = [1, 600, 99_999].map(width => run(actions.setPanelWidth(width)).panelWidth);
  expect(widths).toEqual([320, 600, 1200]);
});

const { activateArtifactFileListTab, activateArtifactBrowserTab, activateArtifactSubagentTab } = actions;
const special = {
  file_list: activateArtifactFileListTab({ sessionId }),
  browser: activateArtifactBrowserTab({ sessionId }),
  subagents: activateArtifactSubagentTab({ sessionId }),
};
const closeSpecial = (tab: keyof typeof special) => actions.closeArtifactSpecialTab({ sessionId, tab });

// The third column is what getShownSpecialTab returns: undefined stands for a preview tab in
// front, and file_list is also the fallback when no special tab is open. That is why the case with
// nothing left expects file_list together with a closed panel.
test.each<[string, Action[], string | undefined, boolean]>([
  ['the one behind it', [special.subagents, special.browser, closeSpecial('browser')], 'subagents', true],
  ['the first result', [add('a'), open('a'), special.browser, closeSpecial('browser')], undefined, true],
  ['nothing, when it was the last', [special.browser, closeSpecial('browser')], 'file_list', false],
  ['what is in front of it', [special.file_list, special.browser, closeSpecial('file_list')], 'browser', true],
])('closing a special tab shows %s', (_name, steps, shown, isOpen) => {
  const state = run(...steps);
  expect([getShownSpecialTab(state, sessionId), state.panelOpenBySession[sessionId]]).toEqual([shown, isOpen]);
});
