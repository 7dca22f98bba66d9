/*
 * Adds the system notices in a session's gateway history to the stored conversation and announces
 * each one it adds. The last message of a read is kept as JSON for its session key, so the next
 * read starts behind it. The texts already stored catch whatever is read a second time.
 */
import type { CoworkStore } from '@main/cowork';
import { isHeartbeatAckText, isSilentReplyText } from '@shared/cowork/internalTraffic';
import type { CoworkMessage } from '@shared/cowork/records';
import { extractGatewayHistoryEntries } from './gatewayHistory';

interface Access {
  store: Pick<CoworkStore, 'getSession' | 'addMessage'>;
  emitMessage(sessionId: string, message: CoworkMessage): void;
}

/** Copies the runtime's notices into the conversation, each text once. */
export class SystemMessageSync {
  /** The last message read, by session key. The number of messages doesn't show new ones once the limit is reached. */
  private readonly lastRead = new Map<string, string>();

  constructor(private readonly access: Access) {}

  syncSystemMessagesFromHistory(sessionId: string, sessionKey: string, history: unknown[]): void {
    const last = this.lastRead.get(sessionKey);
    // When the marked message has left the window, findLastIndex gives -1 and reading starts at 0.
    // Found at index 4, it makes reading start at 5.
    const from = last === undefined ? 0 : history.findLastIndex(message => JSON.stringify(message) === last) + 1;
    if (history.length === 0) this.lastRead.delete(sessionKey);
    else this.lastRead.set(sessionKey, JSON.stringify(history.at(-1)));

    const notices = extractGatewayHistoryEntries(history.slice(from)).filter(({ role }) => role === 'system');
    if (notices.length === 0) return;
    const stored = this.access.store.getSession(sessionId)?.messages ?? [];
    const present = new Set(stored.filter(({ type }) => type === 'system').map(({ content }) => content.trim()));
    for (const { text } of notices) {
      if (present.has(text) || isHeartbeatAckText(text) || isSilentReplyText(text)) continue;
      // The set was built before the loop, so a text that occurs twice in one read has to be
      // entered here.
      present.add(text);
      const message = this.access.store.addMessage(sessionId, { type: 'system', content: text, metadata: {} });
      this.access.emitMessage(sessionId, message);
    }
  }

  /**
   * The next read under this key starts at the beginning of its history.
   */
  forget(sessionKey: string): void {
    this.lastRead.delete(sessionKey);
  }
}
