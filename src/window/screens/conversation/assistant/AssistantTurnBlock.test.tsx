// @vitest-environment happy-dom
import type { CoworkMessage, CoworkMessageMetadata } from '@shared/cowork/records';
import { prepareRoot } from '@support/testRoot';
import { installTestBridge } from '@support/windowBridge';
import type { Artifact } from '@window/services/artifacts/artifact';
import type { AssistantItem } from '@window/services/cowork/turns/conversationTurns';
import { i18nService } from '@window/services/i18n';
import { modelSlice } from '@window/state/modelSlice';
import { store } from '@window/state/store';
import { act } from 'react';
import { Provider } from 'react-redux';
import { beforeEach, expect, test, vi } from 'vitest';
import { AssistantTurnBlock, type AssistantTurnBlockProps } from './AssistantTurnBlock';

/**
 * The last test draws several times in this one place to see what becomes of state that the
 * components keep.
 */
const place = prepareRoot();
beforeEach(() => {
  // Copying and forking write a log line, so the bridge has to answer this channel.
  installTestBridge({ 'log:fromRenderer': () => undefined });
  i18nService.setLanguage('en', { persist: false });
});

/**
 * The content defaults to the id, which keeps answers distinct without more arguments. A call
 * becomes a group without a result, the way a turn holds it.
 */
const item = (type: CoworkMessage['type'], id: string, content = id, metadata: object = {}): AssistantItem => {
  const message: CoworkMessage = { id, type, content, timestamp: 1, metadata: metadata as CoworkMessageMetadata };
  if (type === 'tool_use') return { type: 'tool_group', group: { type: 'tool_group', toolUse: message } };
  // The cast only satisfies the compiler: system items pass through here with their own type.
  return { type: type as 'assistant', message };
};
/**
 * The props are spread after the turn, so a test can replace the turn itself.
 */
const draw = (assistantItems: AssistantItem[], props: Partial<AssistantTurnBlockProps> = {}) =>
  place.draw(
    <Provider store={store}>
      <AssistantTurnBlock turn={{ id: 'turn', assistantItems }} {...props} />
    </Provider>,
  );
const notice = (content: string, metadata: object) => draw([item('system', 's', content, metadata)]);

const call = item('tool_use', 'call', '', { toolName: 'exec' });
const answer = (id: string) => item('assistant', id);

// In the first case the last call is at index 1, so only the answer at index 2 gets buttons. Two
// answers after the call both get them. Turning the copy buttons off marks the turn as open, which
// removes the fork button as well.
test.each([
  ['the answer after a call', [answer('a'), call, answer('b')], {}, ['b']],
  ['every answer after the last call', [call, answer('a'), answer('b')], {}, ['a', 'b']],
  ['no answer while the turn goes on', [answer('a')], { showCopyButtons: false }, []],
])('%s can be copied and forked', async (_name, items, props, expected) => {
  await draw(items, { onForkMessage: () => undefined, ...props });
  const forks = [...place.container.querySelectorAll('[aria-label="Fork from here"]')];
  // Climbs from each button to the answer around it, so the test sees which answer a button
  // belongs to, not just how many there are.
  const ids = forks.map(fork => fork.closest<HTMLElement>('[data-cowork-assistant-message-id]'));
  expect(ids.map(answer => answer?.dataset.coworkAssistantMessageId)).toEqual(expected);
});

test('a double click on "Fork from here" makes one fork', async () => {
  const onForkMessage = vi.fn();
  await draw([answer('a')], { onForkMessage });
  const fork = place.container.querySelector('[aria-label="Fork from here"]')!;
  // A browser numbers the clicks of a double click in detail, so the second event carries 2 and
  // must not reach the handler.
  for (const detail of [1, 2]) {
    // The event has to bubble, because React listens at the root and not at the button.
    await act(async () => fork.dispatchEvent(new MouseEvent('click', { detail, bubbles: true })));
  }
  expect(onForkMessage).toHaveBeenCalledOnce();
});

test('what is copied of an answer is what one reads', async () => {
  // Replaces the bridge from beforeEach with one that answers the clipboard channel and records
  // its calls.
  const bridge = installTestBridge({ 'clipboard:writeText': () => ({ success: true }) });
  await draw([item('assistant', 'a', 'Here:\n<proposed_plan>\nDo it\n</proposed_plan>')]);
  // No fork or plan handlers are given, so the first button found is the one for copying.
  await act(async () => place.container.querySelector('button')!.click());
  // The plan's tags are gone, and text and plan are parted by one blank line.
  expect(bridge.calls.find(({ channel }) => channel === 'clipboard:writeText')?.args).toEqual(['Here:\n\nDo it']);
});

// The first reference matches an available model and shows its name. The second matches none and
// loses just the part before its first slash. The third is no text, so no name and no separator
// appear.
test.each([
  ['openai/m-1', 'The model · '],
  ['elsewhere/lab/m-2', 'lab/m-2 · '],
  [null, ''],
])('the model %s is called %j', async (model, name) => {
  const known = { id: 'm-1', name: 'The model', providerKey: 'openai' };
  store.dispatch(modelSlice.actions.setAvailableModels([known]));
  // 1500 and 500 tokens add up to 2000, shown as "2k".
  await draw([item('assistant', 'a', 'Done', { model, usage: { inputTokens: 1500, outputTokens: 500 } })]);
  // textContent puts nothing between elements, so the facts follow "Done" directly.
  expect(place.container.textContent).toContain(`Done${name}2k tokens · `);
});

const INVALID_KEY = 'The API key is invalid or has expired. Check the key of this provider in the settings.';

// The expected texts run together for the same reason, as in "NoModel: m". A known error is
// replaced by its explanation even if the notice has a text of its own, while an unknown one is
// shown as it is.
test.each([
  ['an error that is known', '', { error: '401 invalid api key' }, INVALID_KEY],
  ['a notice with an error that is known', 'It failed', { error: '401 invalid api key' }, INVALID_KEY],
  ['an error that is not known', '', { error: 'Strange' }, 'Strange'],
  ['nothing for an error that is no text', '', { error: { code: 1 } }, ''],
  ['a reminder without its wrapper', '⏰ Tea', {}, '⏰ Tea'],
  ['a compaction without a text', '', { kind: 'context_compaction', status: 'completed' }, 'Context compacted'],
  [
    'the model and its source',
    'No',
    { errorDetail: { model: 'm', modelSource: 'coding-plan', providerDisplayName: 'P' } },
    'NoModel: m · My model (P · Coding Plan)Technical details',
  ],
  ['no model line without a model', 'No', { errorDetail: { rawErrorMessage: 'x' } }, 'NoTechnical details'],
])('a notice shows %s', async (_name, content, metadata, expected) => {
  await notice(content, metadata);
  // Compares the whole text, so a stray extra line would fail too.
  expect(place.container.textContent).toBe(expected);
});

test('a marker for a picture gives way to the picture', async () => {
  // Each picture belongs to one answer through messageId, and that link decides where it may
  // appear.
  const artifacts = ['a', 'b'].map((messageId): Artifact => {
    const filePath = `/w/${messageId}.png`;
    return { id: messageId, messageId, sessionId: 's', type: 'image', title: 'T', content: '', filePath, createdAt: 1 };
  });
  // The first answer is nothing but the marker, in lower case and with spaces around it, so its
  // picture takes its place. The second has another word, so its text stays and its picture is not
  // put inline.
  await draw([item('assistant', 'a', ' media\n'), item('assistant', 'b', 'Some MEDIA')], { artifacts });
  const images = [...place.container.querySelectorAll('img')].map(({ src }) => src);
  expect(images).toEqual(['localfile:///w/a.png']);
  expect(place.container.textContent).toContain('Some MEDIA');
});

test('of many files three are shown, until asked, and again in another turn', async () => {
  // Five artifacts but four files, as "d" occurs twice with the same path. Three are shown at
  // first, which leaves "1 more" and not 2.
  const artifacts = ['a', 'b', 'c', 'd', 'd'].map((name, index): Artifact => {
    const filePath = `/w/${name}.md`;
    return {
      id: `${index}`,
      messageId: 'm',
      sessionId: 's',
      type: 'markdown',
      title: name,
      content: '',
      createdAt: 1,
      filePath,
    };
  });
  // Queries anew on each call, since the elements change between the steps.
  const count = () => place.container.querySelectorAll('[title^="/w/"]').length;
  // The file cards come after the answers, so their toggle is the last button, behind the copy
  // button.
  const toggle = () => [...place.container.querySelectorAll('button')].at(-1)!;
  await draw([answer('a')], { artifacts });
  expect([count(), toggle().textContent]).toEqual([3, '1 more']);
  await act(async () => toggle().click());
  expect([count(), toggle().textContent]).toEqual([4, 'Show fewer']);
  // The new turn id gives the cards a new key. React then mounts them afresh, and the opened list
  // is closed again.
  await draw([answer('a')], { artifacts, turn: { id: 'next', assistantItems: [] } });
  expect(count()).toBe(3);
  // Exactly three files fit, so there is nothing to unfold and no toggle.
  await draw([answer('a')], { artifacts: artifacts.slice(0, 3) });
  expect(place.container.textContent).not.toMatch(/more|fewer/);
});
