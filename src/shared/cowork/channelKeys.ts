import { ImPeerKind, type ImPlatform, PlatformRegistry } from '../im';
import { isRecord, parseJson } from '../json';
import { isValueOf } from '../valueOf';
import { DEFAULT_MANAGED_AGENT_ID, isManagedSessionKey } from './sessionKeys';

/** Platforms that can have several bots. The runtime tells them apart by an account id. */
export const MULTI_INSTANCE_PLATFORMS: ReadonlySet<string> = new Set<ImPlatform>([
  'dingtalk',
  'feishu',
  'qq',
  'email',
  'yavi',
  'wecom',
  'telegram',
  'discord',
  'tuvo',
]);

export const PEER_KIND_LABELS: Record<ImPeerKind, string> = { direct: '', group: 'group:', channel: 'ch:' };

const DISPLAY_NAME_MAX_CHARS = 20;

export interface ChannelSessionKey {
  platform: ImPlatform;
  /** `[<accountId>:]<peerKind>:<peerId>` or a plain id. */
  conversationId: string;
}

/** Returns the IM conversation that a runtime session belongs to, or undefined for other sessions. */
export function parseChannelSessionKey(key?: string | null): ChannelSessionKey | undefined {
  if (!key || isManagedSessionKey(key)) return undefined;
  if (key.startsWith('agent:')) return parseSessionContext(key) ?? parseAgentChannelKey(key);
  const colon = key.indexOf(':');
  return colon > 0 ? channelKey(key.slice(0, colon), key.slice(colon + 1)) : undefined;
}

export function extractAccountIdFromKey(key: string): string | undefined {
  if (!key.startsWith('agent:')) return undefined;
  const context = sessionContextText(key);
  if (context !== undefined) {
    const parsed = parseJson(context);
    return isRecord(parsed) && typeof parsed.accountid === 'string' ? parsed.accountid : undefined;
  }
  const segments = key.split(':');
  const accountId = segments[3];
  return segments.length >= 6 && !isValueOf(ImPeerKind, accountId) ? accountId : undefined;
}

/**
 * Returns the agent that an IM bot is bound to. The runtime's account id is only the beginning of the bot's instance
 * id, so it is compared as a prefix.
 */
export function resolveAgentBinding(
  bindings: Record<string, string> | undefined,
  platform: string,
  accountId?: string,
): string {
  if (!bindings) return DEFAULT_MANAGED_AGENT_ID;
  if (accountId && MULTI_INSTANCE_PLATFORMS.has(platform)) {
    const bound = Object.keys(bindings).find(key => key.startsWith(`${platform}:${accountId}`));
    if (bound) return bindings[bound]!;
  }
  return bindings[platform] || DEFAULT_MANAGED_AGENT_ID;
}

/** Short name of an IM conversation for session titles. */
export function buildChannelDisplayName(conversationId: string): string {
  const name = conversationId.replace(/@[^:]+/g, '');
  const segments = name.split(':');
  const kindIndex = segments.findIndex(segment => isValueOf(ImPeerKind, segment));
  if (kindIndex < 0) return name.slice(-DISPLAY_NAME_MAX_CHARS);
  const peerId = segments.slice(kindIndex + 1).join(':') || name;
  return PEER_KIND_LABELS[segments[kindIndex] as ImPeerKind] + peerId.slice(0, DISPLAY_NAME_MAX_CHARS);
}

function parseAgentChannelKey(key: string): ChannelSessionKey | undefined {
  const [, , third = '', fourth = '', ...rest] = key.split(':');
  if (PlatformRegistry.isIMChannel(third)) return channelKey(third, [fourth, ...rest].join(':'));
  return rest.length > 0 ? channelKey(fourth, rest.join(':')) : undefined;
}

/** One channel plug-in writes a JSON object into the key instead. */
function parseSessionContext(key: string): ChannelSessionKey | undefined {
  const text = sessionContextText(key);
  const context = text === undefined ? undefined : parseJson(text);
  if (!isRecord(context) || typeof context.channel !== 'string') return undefined;
  const ids = [context.peerid, context.conversationId, context.accountid];
  return channelKey(
    context.channel,
    (ids.find(id => typeof id === 'string' && id !== '') as string | undefined) ?? text!,
  );
}

function sessionContextText(key: string): string | undefined {
  const start = key.indexOf(':{');
  return start < 0 ? undefined : key.slice(start + 1);
}

function channelKey(channel: string, conversationId: string): ChannelSessionKey | undefined {
  const platform = PlatformRegistry.platformOfChannel(channel);
  return platform && conversationId ? { platform, conversationId } : undefined;
}
