import { COWORK_MESSAGE_PAGE_SIZE } from '@shared/cowork/constants';

export interface MessageWindow {
  offset: number;
  limit: number;
}

const MAX_WINDOW_SIZE = 100;
export const OLDER_MESSAGES_PAGE_SIZE = 50;

const wholeNumber = (value: number) => (Number.isFinite(value) ? Math.max(0, Math.floor(value)) : 0);

/**
 * Returns the range to request so that a refreshed session keeps the older messages that were loaded, or nothing if the
 * new page already holds them.
 */
export function getPreservedMessageWindow(
  previousOffset: number,
  receivedOffset: number,
  receivedTotal: number,
): MessageWindow | null {
  const [previous, received, total] = [previousOffset, receivedOffset, receivedTotal].map(wholeNumber) as [
    number,
    number,
    number,
  ];
  return previous < received && previous < total ? { offset: previous, limit: total - previous } : null;
}

/** Centres the range on the given message. */
export function getMessageWindowAround(index: number, pageSize: number, total: number): MessageWindow {
  const wanted = Number.isFinite(pageSize) ? Math.floor(pageSize) : OLDER_MESSAGES_PAGE_SIZE;
  const limit = Math.min(MAX_WINDOW_SIZE, Math.max(COWORK_MESSAGE_PAGE_SIZE, wanted));
  const centred = wholeNumber(index) - Math.floor(limit / 2);
  return { offset: Math.max(0, Math.min(Math.max(0, total - limit), centred)), limit };
}

export function getOlderMessageWindow(offset: number): MessageWindow {
  const olderOffset = Math.max(0, offset - OLDER_MESSAGES_PAGE_SIZE);
  return { offset: olderOffset, limit: offset - olderOffset };
}
