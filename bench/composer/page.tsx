/*
 * Draws one of two pages for timing key presses in a text area that already holds 5,000
 * characters. With `#bare` in the address it is a lone text area; otherwise it is the conversation
 * and composer of a running task, both fed from one store. The recording of key delays starts
 * before either is drawn. The full page installs its bridge, loads the window's modules, fills the
 * store and renders, in that order. A timer then keeps growing the last answer through the same
 * store while someone types.
 */
import type { CoworkMessage, CoworkSession } from '@shared/cowork/records';
import { installTestBridge } from '@support/windowBridge';
import { createRoot } from 'react-dom/client';
import { addMovingMark, recordKeyDelays } from '../support/keyDelays';

/** A text area with 5,000 characters: alone, or as the composer of a task whose answer is growing. */

const text = 'Some words that were typed before. '.repeat(143).slice(0, 5_000);

async function drawComposer(): Promise<void> {
  installTestBridge({ 'log:fromRenderer': () => undefined, 'dialog:statFile': () => ({ success: false }) });
  // Imported here and not at the top, because static imports would be evaluated before the bridge
  // is installed, and whatever they read from it while loading would be missing.
  const [{ Provider }, { ConversationScreen }, { Composer }, { coworkSlice }, { store }, { installThemeStyles }] =
    await Promise.all([
      import('react-redux'),
      import('@window/screens/conversation'),
      import('@window/screens/composer'),
      import('@window/state/cowork'),
      import('@window/state/store'),
      import('@window/services/theme/page'),
      import('./page.css'),
    ]);
  installThemeStyles();
  const { actions } = coworkSlice;
  const sessionId = 'session';
  const answer = (number: number) => ({
    id: `answer${number}`,
    type: 'assistant',
    content: 'Done. '.repeat(80),
    timestamp: number,
  });
  const question = (number: number) => ({ id: `question${number}`, type: 'user', content: 'Go on', timestamp: number });
  // Fifteen pairs make 30 messages, the same number as `totalMessages`, with an offset of 0:
  // nothing is left to load. The last one is `answer14`, which the timer below rewrites.
  const messages = Array.from({ length: 15 }, (_, number) => [
    question(number),
    answer(number),
  ]).flat() as CoworkMessage[];
  const session = {
    id: sessionId,
    title: 'Task',
    cwd: '/home',
    status: 'running',
    messages,
    messagesOffset: 0,
    totalMessages: 30,
  };
  store.dispatch(actions.setCurrentSession(session as unknown as CoworkSession));
  store.dispatch(actions.setStreaming(true));
  store.dispatch(actions.setDraftPrompt({ sessionId, draft: text }));
  const submit = async () => true;
  createRoot(document.getElementById('root')!).render(
    <Provider store={store}>
      <div style={{ display: 'flex', flexDirection: 'column', height: '100vh' }}>
        <div style={{ flex: 1, minHeight: 0 }}>
          <ConversationScreen sessionId={sessionId} onContinue={submit} />
        </div>
        <Composer sessionId={sessionId} onSubmit={submit} onSetUpModel={() => {}} />
      </div>
    </Provider>,
  );
  let content = '';
  setInterval(() => {
    // Mostly adds words, with a paragraph break whenever the length is a multiple of 7. It starts
    // with a break at 0; the 17 characters of that and five times 19 make 112, where the next one
    // comes. So every sixth update opens a new paragraph.
    content += `${content.length % 7 ? 'and **more** words ' : 'a new paragraph\n\n'}`;
    // Sends the whole text so far, not just the addition, about once per frame at 60 Hz.
    store.dispatch(
      actions.updateMessageContent({ sessionId, messageId: 'answer14', content, metadata: { isStreaming: true } }),
    );
  }, 16);
}

function drawBare(): void {
  const area = document.createElement('textarea');
  Object.assign(area.style, { width: '760px', height: '320px' });
  area.value = text;
  document.body.append(area);
  addMovingMark();
}

recordKeyDelays();
if (location.hash === '#bare') drawBare();
else await drawComposer();
