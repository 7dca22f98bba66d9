import { COWORK_MESSAGE_PAGE_SIZE } from '@shared/cowork/constants';
import type { CoworkMessage, CoworkSession } from '@shared/cowork/records';
import { isForkCompactionSummaryMessage } from '../turns/messageKinds';

/** The loaded messages of a session. They follow each other without a gap. */
export type LoadedStretch = Pick<CoworkSession, 'messages' | 'messagesOffset' | 'totalMessages'>;

export const reachesEnd = ({ messages, messagesOffset, totalMessages }: LoadedStretch): boolean =>
  messagesOffset + messages.length >= totalMessages;

/** Undefined while it isn't loaded. The hidden summary of a forked session always comes last and doesn't count. */
export const newestMessage = (session: LoadedStretch): CoworkMessage | undefined =>
  reachesEnd(session) ? session.messages.findLast(message => !isForkCompactionSummaryMessage(message)) : undefined;

export interface MessageWindow {
  offset: number;
  limit: number;
}

const MAX_WINDOW_SIZE = 100;
export const MESSAGE_PAGE_SIZE = 50;

const wholeNumber = (value: number) => (Number.isFinite(value) ? Math.max(0, Math.floor(value)) : 0);

/**
 * Returns the range to request so that a refreshed session keeps the messages that were loaded, or nothing if the new
 * page already holds them. `previousEnd` is needed only if they ended before the newest message.
 */
export function getPreservedMessageWindow(
  previousOffset: number,
  receivedOffset: number,
  receivedTotal: number,
  previousEnd = receivedTotal,
): MessageWindow | null {
  const [previous, received, total] = [previousOffset, receivedOffset, receivedTotal].map(wholeNumber) as [
    number,
    number,
    number,
  ];
  const end = Math.min(total, wholeNumber(previousEnd));
  return previous < received && previous < end ? { offset: previous, limit: end - previous } : null;
}

/** Centres the range on the given message. */
export function getMessageWindowAround(index: number, pageSize: number, total: number): MessageWindow {
  const wanted = Number.isFinite(pageSize) ? Math.floor(pageSize) : MESSAGE_PAGE_SIZE;
  const limit = Math.min(MAX_WINDOW_SIZE, Math.max(COWORK_MESSAGE_PAGE_SIZE, wanted));
  const centred = wholeNumber(index) - Math.floor(limit / 2);
  return { offset: Math.max(0, Math.min(Math.max(0, total - limit), centred)), limit };
}

export function getOlderMessageWindow(offset: number): MessageWindow {
  const olderOffset = Math.max(0, offset - MESSAGE_PAGE_SIZE);
  return { offset: olderOffset, limit: offset - olderOffset };
}
