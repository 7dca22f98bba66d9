import { ImPeerKind, type ImPlatform, PlatformRegistry, parseImConversationId } from '@shared/im';
import { isRecord, recordOf } from '@shared/json';

export interface DeliveryHints {
  to: string;
  accountId?: string;
}

/**
 * Finds where the runtime last delivered to a person or group. Our conversation ids come from session keys, where the
 * runtime writes everything in lower case. The sessions that it lists still have the ids that the platform uses.
 */
export function resolveImDeliveryHintsFromSessions(wanted: {
  sessions: readonly unknown[];
  channel: string;
  peerId: string;
  preferredAccountId?: string;
}): DeliveryHints | undefined {
  const platform = PlatformRegistry.platformOfChannel(wanted.channel);
  const peer = peerKeyOf(wanted.peerId);
  if (!platform || !peer) return undefined;
  const candidates = wanted.sessions.flatMap(session => {
    if (!isRecord(session)) return [];
    const context = recordOf(session.deliveryContext);
    const channel =
      asNonEmptyString(session.lastChannel) ?? asNonEmptyString(context.channel) ?? asNonEmptyString(session.channel);
    const to = asNonEmptyString(session.lastTo) ?? asNonEmptyString(context.to);
    if (!channel || !to || PlatformRegistry.platformOfChannel(channel) !== platform || peerKeyOf(to) !== peer)
      return [];
    const accountId = asNonEmptyString(session.lastAccountId) ?? asNonEmptyString(context.accountId);
    const updatedAt = Number.isFinite(session.updatedAt) ? (session.updatedAt as number) : 0;
    return [{ to, accountId, updatedAt }];
  });
  const preferred = candidates.filter(
    ({ accountId }) => wanted.preferredAccountId && accountId === wanted.preferredAccountId,
  );
  const [latest] = (preferred.length > 0 ? preferred : candidates).sort((a, b) => b.updatedAt - a.updatedAt);
  return latest && { to: latest.to, ...(latest.accountId && { accountId: latest.accountId }) };
}

/** Finds the id of a group as its platform writes it, if only one group can be meant. */
export function resolveGroupDeliveryTargetFromSessions(wanted: {
  sessions: readonly unknown[];
  platform: ImPlatform;
  peerId: string;
  preferredAccountId?: string;
}): string | undefined {
  const peer = peerKeyOf(wanted.peerId);
  const account = wanted.preferredAccountId?.trim();
  if (!peer) return undefined;
  const ids = wanted.sessions.flatMap(session => {
    const origin = recordOf(recordOf(session).origin);
    const channel = asNonEmptyString(origin.provider) ?? asNonEmptyString(origin.surface);
    if (origin.chatType !== 'group' || !channel) return [];
    if (PlatformRegistry.platformOfChannel(channel) !== wanted.platform) return [];
    if (account && asNonEmptyString(origin.accountId) !== account) return [];
    const { peerKind, peerId } = parseImConversationId(withoutChannel(origin.to, wanted.platform));
    const isGroup = !peerKind || peerKind === ImPeerKind.Group;
    return isGroup && peerId.trim().toLowerCase() === peer ? [peerId.trim()] : [];
  });
  const [id, ...others] = new Set(ids);
  return others.length > 0 ? undefined : id;
}

/** What two ids of the same person or group have in common. */
export const peerKeyOf = (conversationId: string) => parseImConversationId(conversationId).peerId.trim().toLowerCase();

export function asNonEmptyString(value: unknown): string | undefined {
  return typeof value === 'string' ? value.trim() || undefined : undefined;
}

function withoutChannel(target: unknown, platform: ImPlatform): string {
  const text = asNonEmptyString(target) ?? '';
  const colon = text.indexOf(':');
  const isChannel = colon > 0 && PlatformRegistry.platformOfChannel(text.slice(0, colon)) === platform;
  return isChannel ? text.slice(colon + 1) : text;
}
