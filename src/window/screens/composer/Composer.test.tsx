// @vitest-environment happy-dom
import { CoworkIpcChannel } from '@shared/cowork/channels';
import { installTestBridge } from '@support/windowBridge';
import { CoworkUiEvent, onWindowEvent, raiseWindowEvent } from '@window/services/windowEvents';
import { coworkSlice } from '@window/state/cowork';
import type { CoworkDraftAttachment } from '@window/state/cowork/records';
import { HOME_DRAFT_KEY } from '@window/state/cowork/state';
import { COWORK_STEER_QUEUE_LIMIT } from '@window/state/cowork/steering';
import { modelSlice } from '@window/state/modelSlice';
import { store } from '@window/state/store';
import { act, createRef } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { Provider } from 'react-redux';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Composer } from './Composer';
import { useSessionModelSwitch } from './controls/useSessionModelSwitch';
import { readDraft } from './draft/draft';
import type { ComposerHandle } from './types';

// React looks for this global before it accepts `act`; without it, each update wrapped that way
// logs a warning.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

/**
 * The store is the real one and is shared by all tests here, so what a test leaves in it is seen
 * by the next. Tests of a session use ids of their own to keep their drafts and queues apart.
 */
const { actions } = coworkSlice;
const { dispatch } = store;
const model = { id: 'm', name: 'M', providerKey: 'openai', supportsImage: true };
let root: Root;
let container: HTMLElement;
let toasts: string[];
let removeListener: () => void;

beforeEach(() => {
  installTestBridge({ 'log:fromRenderer': () => undefined });
  localStorage.clear();
  // Buttons and toasts are looked up by their English words, so the language has to be fixed
  // before anything is drawn.
  localStorage.setItem('crubel-language', 'en');
  toasts = [];
  // Without the removal in `afterEach`, listeners would pile up, and a later test would find the
  // same toast several times in its list.
  removeListener = onWindowEvent('app:showToast', toast =>
    toasts.push(typeof toast === 'string' ? toast : toast.error),
  );
  dispatch(modelSlice.actions.setAvailableModels([model]));
  container = document.body.appendChild(document.createElement('div'));
  root = createRoot(container);
});
afterEach(async () => {
  // Unmounting comes first, so that the effects are cleaned up while the elements are still in the
  // document.
  await act(async () => root.unmount());
  container.remove();
  removeListener();
  // Only the draft of the home screen is emptied here. The streaming flag and the current session
  // stay as the test left them.
  dispatch(actions.setDraftPrompt({ sessionId: HOME_DRAFT_KEY, draft: '' }));
  dispatch(actions.clearDraftAttachments(HOME_DRAFT_KEY));
});

/**
 * The default `onSubmit` accepts at once; a test that needs a refusal or a delay passes its own,
 * and then the returned mock is not the one in use.
 */
const draw = async (props: Partial<Parameters<typeof Composer>[0]> = {}) => {
  const [onSubmit, onSetUpModel] = [vi.fn(async () => true), vi.fn()];
  await act(async () =>
    root.render(
      <Provider store={store}>
        <Composer onSubmit={onSubmit} onSetUpModel={onSetUpModel} {...props} />
      </Provider>,
    ),
  );
  return { onSubmit, onSetUpModel };
};
/**
 * Puts the text straight into the store and raises no input event, which matters where a test
 * tells typed text from kept text.
 */
const write = (draft: string, sessionId = HOME_DRAFT_KEY) =>
  act(async () => void dispatch(actions.setDraftPrompt({ sessionId, draft })));
const attach = (attachment: CoworkDraftAttachment) =>
  act(async () => void dispatch(actions.addDraftAttachment({ draftKey: HOME_DRAFT_KEY, attachment })));
const enter = () =>
  act(async () => {
    // It has to bubble, because React listens at the root and not at the field, and it is
    // cancelable so that a handler can prevent the line break.
    const event = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
    container.querySelector('textarea')!.dispatchEvent(event);
  });
/**
 * The cast hides that nothing may be found: the result is then null, whatever the type says.
 */
const find = <Name extends string>(selector: Name) => container.querySelector(selector) as HTMLTextAreaElement;
/**
 * An `aria-label` wins over the text. Despite the `!`, a missing button gives undefined, and the
 * tests that expect a button to be absent rely on that.
 */
const findButton = (name: string) =>
  [...container.querySelectorAll('button')].find(
    button => (button.getAttribute('aria-label') ?? button.textContent) === name,
  )!;
const draft = () => readDraft(HOME_DRAFT_KEY);

test('what was sent leaves the draft once it is accepted, and what came meanwhile stays', async () => {
  // Each submission waits until the test calls its entry here, so the draft can be changed while a
  // message is under way.
  const answers: ((accepted: boolean) => void)[] = [];
  const onSubmit = vi.fn(() => new Promise<boolean>(resolve => answers.push(resolve)));
  await draw({ onSubmit });
  await attach({ path: '/a.txt', name: 'a.txt' });
  await write('first');
  await enter();
  // The second Enter comes before the first answer and must not send the message again.
  await enter();
  expect(onSubmit).toHaveBeenCalledTimes(1);
  expect(draft().text).toBe('first');
  await write('first, second');
  await attach({ path: '/b.txt', name: 'b.txt' });
  // A refusal takes nothing away: both the text and the file that were sent remain, next to what
  // was added since.
  await act(async () => answers[0]!(false));
  expect(draft()).toMatchObject({ text: 'first, second', attachments: [{ name: 'a.txt' }, { name: 'b.txt' }] });

  await enter();
  await write('first, second and third');
  // What was sent, "first, second", is cut from the front of the present text and leaves " and
  // third". Both files went along this time, so none remain.
  await act(async () => answers[1]!(true));
  expect(draft()).toMatchObject({ text: ' and third', attachments: [] });
});

test('a failure of the link is told, and nothing typed is lost', async () => {
  await draw({ onSubmit: () => Promise.reject(new Error('The connection was lost.')) });
  await write('keep me');
  await enter();
  expect(toasts).toEqual(['Your message could not be sent: The connection was lost.']);
  expect(draft().text).toBe('keep me');
});

test('a picture that is too large keeps the message back', async () => {
  const { onSubmit } = await draw();
  // Four characters of base64 stand for three bytes, so 40,000,004 of them make 30,000,003 bytes,
  // just above 30 million.
  const dataUrl = `data:image/png;base64,${'A'.repeat(40_000_004)}`;
  await attach({ path: '/huge.png', name: 'huge.png', isImage: true, dataUrl });
  await write('look');
  await enter();
  expect(toasts).toEqual(['The image "huge.png" is too large: the limit is 30MB']);
  expect(onSubmit).not.toHaveBeenCalled();
  expect(draft()).toMatchObject({ text: 'look', attachments: [{ name: 'huge.png' }] });
});

test('a goal that the user sets is told to the conversation, once it is set', async () => {
  // Handed out one by one: the first Enter meets the failure, which must leave the command in the
  // draft, and the second meets the success.
  const answers = [
    { success: false, error: 'The engine is busy.' },
    { success: true, goal: null },
  ];
  installTestBridge({ 'log:fromRenderer': () => undefined, [CoworkIpcChannel.GoalCommand]: () => answers.shift() });
  const onGoalCommand = vi.fn();
  await draw({ sessionId: 's', onGoalCommand });
  await write('/goal Reach the sea', 's');
  await enter();
  expect(onGoalCommand).not.toHaveBeenCalled();
  expect(readDraft('s').text).toBe('/goal Reach the sea');
  await enter();
  expect(onGoalCommand).toHaveBeenCalledOnce();
  expect(readDraft('s').text).toBe('');
});

test('without a model, sending leads to where one is set up', async () => {
  // Needs no undoing, as `beforeEach` sets the list of models again.
  dispatch(modelSlice.actions.setAvailableModels([]));
  const { onSubmit, onSetUpModel } = await draw();
  await write('hello');
  await enter();
  expect([onSubmit.mock.calls.length, onSetUpModel.mock.calls.length, draft().text]).toEqual([0, 1, 'hello']);
});

test('a waiting message that is taken back is shown, though a text for the running turn stood there', async () => {
  const sessionId = 'steered';
  dispatch(actions.setCurrentSession({ id: sessionId, messages: [], cwd: '/w', status: 'running' } as never));
  dispatch(actions.setStreaming(true));
  await draw({ sessionId });
  await write('next', sessionId);
  // The turn is running, so Enter puts "next" into the queue and frees the field for another text.
  await enter();
  await write('use tabs', sessionId);
  const [press, field] = [(text: string) => act(async () => findButton(text).click()), () => find('textarea').value];
  await press('Add to this run');
  expect(field()).toBe('use tabs');
  // Taking "next" back has to leave the input for the running turn, or the field would go on
  // showing "use tabs". That text is kept aside and is there again when the input is reopened at
  // the end.
  await press('Edit');
  expect(field()).toBe('next');
  await enter();
  expect(field()).toBe('');
  await press('Add to this run');
  expect(field()).toBe('use tabs');
});

const drop = async (name: string) => {
  const event = new Event('drop', { bubbles: true });
  // A plain `Event` has no `dataTransfer`, so one is attached with just the parts that a drop of
  // files needs.
  Object.assign(event, { dataTransfer: { types: ['Files'], files: [new File(['x'], name)] } });
  await act(async () => void find('textarea').dispatchEvent(event));
  // An empty round lets promises that the drop has started settle, such as the look at the file,
  // before the test goes on.
  await act(async () => {});
};
const statFile = () => ({ success: true, isFile: true, isDirectory: false });

test('a picture that the model cannot see is spoken of as long as it is there', async () => {
  dispatch(modelSlice.actions.setAvailableModels([{ ...model, supportsImage: false }]));
  installTestBridge({ 'log:fromRenderer': () => undefined, 'dialog:statFile': statFile });
  await draw();
  await drop('seen.png');
  const hint = () => find('p[role="status"]')?.textContent;
  expect(hint()).toContain('cannot see pictures');
  await act(async () => findButton('Remove').click());
  // A file that is no picture must not bring the hint back: one attachment is there, and no hint.
  await drop('notes.txt');
  expect([draft().attachments.length, hint()]).toEqual([1, undefined]);
});

test('a picture that is still being read when Enter is pressed goes with the message', async () => {
  // Replaced by the real resolver once the file is being read, so the test decides when the
  // reading ends.
  let finishReading = () => {};
  const readFileAsDataUrl = () =>
    new Promise(resolve => {
      finishReading = () => resolve({ success: true, dataUrl: 'data:image/png;base64,AAAA' });
    });
  installTestBridge({
    'log:fromRenderer': () => undefined,
    'dialog:statFile': statFile,
    'dialog:readFileAsDataUrl': readFileAsDataUrl,
  });
  const { onSubmit } = await draw();
  await write('look');
  await drop('a.png');
  await enter();
  expect(onSubmit).not.toHaveBeenCalled();
  await act(async () => finishReading());
  // Flattening the calls gives a plain list of arguments, so the test asks only that one of them
  // is a list with just this picture, not at which position it stands.
  expect(onSubmit.mock.calls.flat()).toContainEqual([expect.objectContaining({ name: 'a.png' })]);
});

test('while a message is on its way, nothing else can be done with it', async () => {
  const sessionId = 'sending';
  dispatch(actions.setCurrentSession({ id: sessionId, messages: [], cwd: '/w', status: 'idle' } as never));
  dispatch(actions.setStreaming(false));
  let accept = () => {};
  const onSubmit = () => {
    dispatch(actions.setStreaming(true)); // the session counts as running from the request on
    return new Promise<boolean>(resolve => {
      accept = () => resolve(true);
    });
  };
  await draw({ sessionId, onSubmit });
  await write('go', sessionId);
  await enter();
  // The session already counts as running, yet the text in the field is still the message being
  // sent. Offering to add it to the run would use it twice.
  expect(findButton('Add to this run')).toBeUndefined();
  await act(async () => accept());
  await write('use tabs', sessionId);
  expect(findButton('Add to this run')).toBeDefined();
});

test('a template keeps the height of the field, and is read from its beginning', async () => {
  const ref = createRef<ComposerHandle>();
  await draw({ ref });
  const field = find('textarea');
  // The height is fixed by hand, so that the expected 68px does not depend on a layout.
  Object.defineProperty(field, 'offsetHeight', { value: 68 });
  const heights = [];
  // An empty text clears the height even when it comes as a template, and so does a text without a
  // source. The third step shows that a template sets the height again after it was cleared.
  for (const [text, source] of [['a\nb', 'template'], ['', 'template'], ['a', 'template'], ['b']] as const) {
    await act(async () => ref.current!.setValue(text, source));
    heights.push(field.style.height);
  }
  expect(heights).toEqual(['68px', '', '68px', '']);
});

/**
 * Gives the hook a component to run in, and one that can be taken away while the request is still
 * open.
 */
function ModelSwitch() {
  const { switchSession } = useSessionModelSwitch({ agentId: 'main', agentModel: '' });
  return (
    <button type="button" onClick={() => switchSession('s', 'openai/new')}>
      new model
    </button>
  );
}

test('a model that the session does not take is told, also to who has left the session', async () => {
  let refuse = () => {};
  const patch = () => new Promise(resolve => (refuse = () => resolve({ success: false, error: 'no' })));
  installTestBridge({ 'log:fromRenderer': () => undefined, 'openclaw:session:patch': patch });
  const open = (id: string, modelOverride: string) =>
    dispatch(actions.setCurrentSession({ id, messages: [], cwd: '/w', status: 'idle', modelOverride } as never));
  const shownModel = () => store.getState().cowork.currentSession!.modelOverride;
  const choose = async () => {
    await act(async () => root.render(<ModelSwitch />));
    await act(async () => findButton('new model').click());
    // The choice shows before the session has answered, which is why a refusal has something to
    // take back.
    expect(shownModel()).toBe('openai/new');
  };

  open('s', 'openai/old');
  await choose();
  await act(async () => refuse());
  expect(shownModel()).toBe('openai/old');

  await choose();
  // The component is gone and the session has another model by the time of the refusal. Going back
  // to "openai/old" would now overwrite a later choice, so only the toast may follow, the second
  // of this test.
  await act(async () => root.render(null));
  open('s', 'openai/chosen-since');
  await act(async () => refuse());
  expect(shownModel()).toBe('openai/chosen-since');
  expect(toasts).toHaveLength(2);
});

test('a full queue takes no more, and the draft stays', async () => {
  const sessionId = 'busy';
  const session = { id: sessionId, messages: [], cwd: '/w', status: 'running' };
  dispatch(actions.setCurrentSession(session as never));
  dispatch(actions.setStreaming(true));
  await draw({ sessionId });
  // Runs one time more than the limit: messages 0 to 19 fill the queue, and message 20 is refused
  // and stays in the field.
  for (let number = 0; number <= COWORK_STEER_QUEUE_LIMIT; number += 1) {
    await write(`message ${number}`, sessionId);
    await enter();
  }
  expect(store.getState().cowork.pendingSteers[sessionId]).toHaveLength(COWORK_STEER_QUEUE_LIMIT);
  expect(readDraft(sessionId).text).toBe('message 20');
  expect(toasts).toEqual(['No more than 20 messages can wait']);
});

// Without `clear: false` a request empties the draft, files included. "asked" replaces "typed",
// but "type" is how "typed" begins, so text and file both stay.
test.each([
  [undefined, '', 0],
  [{ clear: false }, 'typed', 1],
  [{ text: '' }, '', 0],
  [{ text: 'asked' }, 'asked', 0],
  [{ text: 'type' }, 'typed', 1], // the user has gone on with it already
])('a request for the focus with %j leaves "%s" and %i files', async (request, text, files) => {
  await draw();
  await write('typed');
  await attach({ path: '/a.txt', name: 'a.txt' });
  await act(async () => raiseWindowEvent(CoworkUiEvent.FocusInput, request));
  expect([draft().text, draft().attachments.length]).toEqual([text, files]);
});

test('the field has the focus at once, and leaves it to the user who goes on by keyboard', async () => {
  await draw();
  const elsewhere = container.appendChild(document.createElement('button'));
  elsewhere.focus();
  // Raised outside `act` and checked on the next line, so the focus has to move within the event
  // itself.
  raiseWindowEvent(CoworkUiEvent.FocusInput, { clear: false });
  expect(document.activeElement).toBe(find('textarea'));
  await act(async () => find('textarea').dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true })));
  elsewhere.focus();
  // Waits for a frame, so that a focus taken back with a delay would be noticed.
  await new Promise(requestAnimationFrame);
  expect(document.activeElement).toBe(elsewhere);
});

test('the second of two quick Enters does not send what was kept of another day', async () => {
  const { onSubmit } = await draw();
  await write('half a thou');
  // The focus must be elsewhere first, so that it is the request that brings it into the field, as
  // when Enter was meant for another element.
  container.appendChild(document.createElement('button')).focus();
  raiseWindowEvent(CoworkUiEvent.FocusInput, { clear: false });
  await enter();
  expect(onSubmit).not.toHaveBeenCalled();
  // The text is unchanged, but the event counts as typing, and from then on Enter sends.
  await act(async () => find('textarea').dispatchEvent(new Event('input', { bubbles: true })));
  await enter();
  expect(onSubmit).toHaveBeenCalledOnce();
});

test('the second click of a double click does not act on what came into the place of the first', async () => {
  const stopped = vi.fn(() => ({ success: true }));
  installTestBridge({ [CoworkIpcChannel.StopSession]: stopped });
  // `detail` carries the number of clicks in a row, so 2 marks the second half of a double click.
  const click = (name: string, detail: number) =>
    act(async () => findButton(name).dispatchEvent(new MouseEvent('click', { detail, bubbles: true })));
  const sessionId = 'double';
  dispatch(actions.setStreaming(true));
  await draw({ sessionId });
  await click('Stop', 2); // after "Send"
  expect(stopped).not.toHaveBeenCalled();
  for (const text of ['one', 'two']) {
    await write(text, sessionId);
    await enter();
  }
  await click('Delete', 1);
  // After the first click "two" has moved up, and its button is now the first one found. The
  // second click lands there and must leave it alone.
  await click('Delete', 2);
  expect(store.getState().cowork.pendingSteers[sessionId]).toMatchObject([{ text: 'two' }]);
  await click('Stop', 1);
  expect(stopped).toHaveBeenCalledOnce();
  // Nothing else resets this flag, which would make a session of a later test count as running.
  dispatch(actions.setStreaming(false));
});
