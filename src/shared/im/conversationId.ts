import { isValueOf, type ValueOf } from '../valueOf';

export const ImPeerKind = { Direct: 'direct', Group: 'group', Channel: 'channel' } as const;
export type ImPeerKind = ValueOf<typeof ImPeerKind>;

export interface ParsedImConversationId {
  /** The bot account; only there when the id names one. */
  accountId?: string;
  peerKind?: ImPeerKind;
  peerId: string;
}

/** Reads `[<accountId>:]<peerKind>:<peerId>` or a plain id. The peer's id may hold colons itself. */
export function parseImConversationId(conversationId: string): ParsedImConversationId {
  const raw = conversationId.trim();
  const segments = raw.split(':');
  const kindIndex = segments.slice(0, -1).findIndex(segment => isValueOf(ImPeerKind, segment));
  const peerId = segments.slice(kindIndex + 1).join(':');
  if (kindIndex < 0 || !peerId) return { peerId: raw };
  return {
    ...(kindIndex > 0 ? { accountId: segments.slice(0, kindIndex).join(':') } : {}),
    peerKind: segments[kindIndex] as ImPeerKind,
    peerId,
  };
}

/** The peer without account, kind and e-mail domain, for lists and titles. */
export function imConversationDisplayName(conversationId: string): string {
  const { peerId } = parseImConversationId(conversationId);
  return peerId.replace(/@[^:]*/g, '') || peerId || conversationId.trim();
}
