import type { CoworkMessage, CoworkMessageRailItem, CoworkSession } from '@shared/cowork/records';
import { installTestBridge } from '@support/windowBridge';
import { installThemeStyles } from '@window/services/theme/page';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import './page.css';

/** The conversation of the window on a page of its own, moved by a test instead of an agent. */

const stored: CoworkMessage[] = [];
const toRailItem = ({ id, type, timestamp, content }: CoworkMessage, position: number): CoworkMessageRailItem[] => {
  if (type !== 'user' && type !== 'assistant') return [];
  const place = { messageOffset: position, sequence: position + 1, timestamp };
  return [{ messageId: id, type, preview: content.slice(0, 180), contentLen: content.length, ...place }];
};
installTestBridge({
  'log:fromRenderer': () => undefined,
  'cowork:session:getMessages': ({ limit, offset }: { limit: number; offset: number }) => ({
    success: true,
    offset,
    total: stored.length,
    messages: stored.slice(offset, offset + limit),
  }),
  'cowork:session:getMessageRailIndex': () => ({ success: true, items: stored.flatMap(toRailItem) }),
  // Every file with an extension is there.
  'dialog:statFile': (path: string) => ({ success: true, isFile: /\.\w+$/.test(path), isDirectory: false }),
});
installThemeStyles();

// Some services look for the bridge as soon as they are loaded.
const [
  { Provider },
  { ConversationScreen },
  { coworkSlice },
  { artifactSlice },
  { store },
  { MarkdownContent },
  theme,
  i18n,
] = await Promise.all([
  import('react-redux'),
  import('@window/screens/conversation'),
  import('@window/state/cowork'),
  import('@window/state/artifact'),
  import('@window/state/store'),
  import('@window/widgets/text'),
  import('@window/services/theme/themes'),
  import('@window/services/i18n'),
]);
const { applyTypographyPreferences } = await import('@window/services/typography');
applyTypographyPreferences({});
const { actions } = coworkSlice;
const container = document.getElementById('root')!;
let root: Root | undefined;

const frame = () => new Promise<void>(resolve => requestAnimationFrame(() => setTimeout(resolve)));

const conversation = {
  store,
  actions,
  artifactActions: artifactSlice.actions,
  frame,

  look(appearance: 'light' | 'dark', language: 'zh' | 'en') {
    document.documentElement.className = appearance;
    document.documentElement.dataset.theme = theme.allThemes.find(
      ({ meta }) => meta.appearance === appearance,
    )!.meta.id;
    i18n.i18nService.setLanguage(language, { persist: false });
  },

  /** Opens a session with its latest messages, as the main process would hand it over. */
  async open(messages: CoworkMessage[], { isStreaming = false, page = 30, ...session }: Record<string, any> = {}) {
    conversation.close();
    stored.splice(0, Infinity, ...messages);
    const loaded = isStreaming ? messages : messages.slice(-page);
    const opened = {
      id: 'session',
      title: 'A task',
      cwd: '/home/mia/site',
      status: isStreaming ? 'running' : 'idle',
      goal: null,
      messages: loaded,
      messagesOffset: messages.length - loaded.length,
      totalMessages: messages.length,
      ...session,
    } as unknown as CoworkSession;
    store.dispatch(actions.deleteSession(opened.id)); // with the rail of the conversation before
    store.dispatch(actions.setCurrentSession(opened));
    store.dispatch(actions.setStreaming(isStreaming));
    root = createRoot(container);
    root.render(
      <Provider store={store}>
        <div style={{ height: '100vh' }}>
          <ConversationScreen key={opened.id} sessionId={opened.id} onContinue={async () => true} />
        </div>
      </Provider>,
    );
    await frame();
  },

  /** Text alone, until it is painted. Drawn within a frame, as news of the store are. */
  async draw(content: string, isGrowing = false) {
    root ??= createRoot(container);
    requestAnimationFrame(() =>
      flushSync(() => root!.render(<MarkdownContent content={content} isGrowing={isGrowing} />)),
    );
    await frame();
  },

  update(messageId: string, content: string, metadata?: CoworkMessage['metadata']) {
    store.dispatch(actions.updateMessageContent({ sessionId: 'session', messageId, content, metadata }));
  },

  /** An event of the main process as it comes over the wire. */
  receive(event: string) {
    store.dispatch(actions.addMessage(JSON.parse(event)));
  },

  /** Adds a message in the main process too, so that it can be loaded later. */
  add(message: CoworkMessage) {
    stored.push(message);
    store.dispatch(actions.addMessage({ sessionId: 'session', message }));
  },

  /** Deletes a message in the main process, of which the window hears nothing. */
  remove(messageId: string) {
    stored.splice(
      stored.findIndex(({ id }) => id === messageId),
      1,
    );
  },

  close() {
    root?.unmount();
    root = undefined;
  },
};

declare global {
  interface Window {
    conversation: typeof conversation;
  }
}
window.conversation = conversation;
