// @vitest-environment happy-dom
import type { CoworkMessage, CoworkMessageMetadata, CoworkSession } from '@shared/cowork/records';
import { installTestBridge } from '@support/windowBridge';
import { artifactSlice } from '@window/state/artifact';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { beforeAll, expect, test, vi } from 'vitest';
import { ArtifactFinder } from './ArtifactFinder';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

const { setCurrentSession, setStreaming } = coworkSlice.actions;

beforeAll(() => {
  // Each path counts as a file unless it contains 'gone', so /w/gone.md is the one link below that
  // leads nowhere.
  installTestBridge({
    'dialog:statFile': path => ({ success: true, isFile: !String(path).includes('gone'), isDirectory: false }),
    'log:fromRenderer': () => undefined,
  });
});

const say = (id: string, type: CoworkMessage['type'], content: string, metadata: CoworkMessageMetadata = {}) =>
  ({ id, type, content, timestamp: 1, metadata }) as CoworkMessage;

/** Draws the finder of a session and tells it how the session goes on. */
async function follow(id: string, hasRoom = true) {
  const root = createRoot(document.createElement('div'));
  // By default the messages given are the whole session. An offset and a total of their own stand
  // for a session of which only a part is loaded.
  const show = (messages: CoworkMessage[], isStreaming: boolean, messagesOffset = 0, total = messages.length) =>
    act(async () => {
      // The session, the streaming flag and the render share one act, so their effects have run
      // before show resolves.
      const session = { id, cwd: '/w', status: 'idle', messages, messagesOffset, totalMessages: total };
      store.dispatch(setCurrentSession(session as unknown as CoworkSession));
      store.dispatch(setStreaming(isStreaming));
      root.render(
        <Provider store={store}>
          <ArtifactFinder sessionId={id} hasRoom={hasRoom} />
        </Provider>,
      );
    });
  const state = () => store.getState().artifact;
  return {
    show,
    found: () => (state().artifactsBySession[id] ?? []).map(({ filePath }) => filePath),
    opened: async () => {
      // Waits longer than the 400 ms that useAutoPreview lets a turn settle, so a preview that was
      // due has opened by now.
      await act(() => new Promise(resolve => setTimeout(resolve, 450)));
      return (state().previewTabsBySession[id] ?? []).map(({ artifactId }) => artifactId);
    },
  };
}

const question = say('q', 'user', 'Make it');
const answer = say('a', 'assistant', '[a](/w/a.png) [b](/w/b.md) [c](/w/gone.md)');

test('results are listed while and after they are made, and the best opens once', async () => {
  const session = await follow('s1');
  // The hook sees the end of a turn as a change from streaming to not streaming, so streaming has
  // to be shown first.
  await session.show([question], true);
  // A tool result that is final and carries a media token is listed while the turn still runs.
  const handedOver = say('r', 'tool_result', 'MEDIA:/w/film.mp4', { isFinal: true });
  await session.show([question, handedOver], true);
  expect(session.found()).toEqual(['/w/film.mp4']);
  expect(await session.opened()).toEqual([]);
  await session.show([question, handedOver, answer], false);
  // Number 1 of message 'a', counted from 0, is /w/b.md. Markdown ranks as a document, ahead of
  // the video and the image, though the video was found first.
  expect(await session.opened()).toEqual(['artifact-link-a-1']);
  // The third link is missing, because no file was found at its path.
  expect(session.found()).toEqual(['/w/film.mp4', '/w/a.png', '/w/b.md']);

  const { closeArtifactPreviewTab, closePanel } = artifactSlice.actions;
  store.dispatch(closeArtifactPreviewTab({ sessionId: 's1', tabId: 'preview-artifact-link-a-1' }));
  // An open panel would by itself keep anything from opening. Only with it closed does the next
  // check show that a handled turn isn't opened again.
  store.dispatch(closePanel({ sessionId: 's1' }));
  await session.show([question, handedOver, { ...answer }], false);
  expect(await session.opened()).toEqual([]);
});

// In both cases an answer appears without a turn ending on screen: streaming never starts, and the
// total number of messages doesn't grow.
test.each<[string, string, (session: Awaited<ReturnType<typeof follow>>) => Promise<void>]>([
  ['a session that is opened', 's2', ({ show }) => show([question, answer], false)],
  [
    'a jump to old messages',
    's3',
    async ({ show }) => {
      // First only the last of 9 messages is loaded, then two from the beginning. The total stays
      // 9, so nothing counts as newly added.
      await show([question], false, 8, 9);
      await show([question, answer], false, 0, 9);
    },
  ],
])('nothing opens by itself after %s', async (_name, id, run) => {
  const session = await follow(id);
  await run(session);
  expect(await session.opened()).toEqual([]);
  expect(session.found()).toHaveLength(2);
});

test('nothing opens by itself where the panel would cover the conversation', async () => {
  // The turn runs as in the first test; only the missing room differs. The files are listed all
  // the same.
  const session = await follow('s4', false);
  await session.show([question], true);
  await session.show([question, answer], false);
  expect(await session.opened()).toEqual([]);
  expect(session.found()).toHaveLength(2);
});
