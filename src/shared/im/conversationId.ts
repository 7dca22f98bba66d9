import { isValueOf, type ValueOf } from '../valueOf';

export const ImPeerKind = { Direct: 'direct', Group: 'group', Channel: 'channel' } as const;
export type ImPeerKind = ValueOf<typeof ImPeerKind>;

export interface ParsedImConversationId {
  /** Only if the id names a bot account. */
  accountId?: string;
  peerKind?: ImPeerKind;
  peerId: string;
}

/** Parses `[<accountId>:]<peerKind>:<peerId>` or a plain id. The peer id can contain colons. */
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

/** Returns a short name for lists and titles, without account, kind and e-mail domain. */
export function imConversationDisplayName(conversationId: string): string {
  const { peerId } = parseImConversationId(conversationId);
  return peerId.replace(/@[^:]*/g, '') || peerId || conversationId.trim();
}
