/*
 * Builds the text that tells the user where a task's result is sent. A delivery goes first by its
 * mode, then by its channel, and the pieces are put together with a middle dot. Channel and target
 * are each looked up in the optional lists of choices, and a miss falls back to what the raw
 * channel or target says by itself. The two matching functions decide which listed option a stored
 * value stands for.
 */
import { ImPeerKind, imConversationDisplayName, PlatformRegistry, parseImConversationId } from '@shared/im';
import { DeliveryMode } from '@shared/scheduledTasks/enums';
import type {
  ScheduledTaskChannelOption,
  ScheduledTaskConversationOption,
  ScheduledTaskDelivery,
} from '@shared/scheduledTasks/records';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';

type Channels = readonly ScheduledTaskChannelOption[];
type Conversations = readonly ScheduledTaskConversationOption[];

/**
 * Typed by plain string so that an unknown peer kind can be looked up too; it gives undefined, and
 * the label then goes without a kind.
 */
const PEER_KIND_TEXTS: Readonly<Record<string, TextKey>> = {
  [ImPeerKind.Direct]: 'scheduledTasksConvKindDirect',
  [ImPeerKind.Group]: 'scheduledTasksConvKindGroup',
  [ImPeerKind.Channel]: 'scheduledTasksConvKindChannel',
};

export function formatDeliveryLabel(
  { mode, channel, to, accountId }: ScheduledTaskDelivery,
  channels?: Channels,
  conversations?: Conversations,
): string {
  // Checked before the channel, because here `to` is shown as it is and must not be looked up
  // among conversations.
  if (mode === DeliveryMode.Webhook) return joined(t('scheduledTasksFormDeliveryModeWebhook'), to);
  if (!channel) {
    return t(
      mode === DeliveryMode.None ? 'scheduledTasksFormDeliveryModeNone' : 'scheduledTasksFormDeliveryModeAnnounce',
    );
  }
  // An absent or empty `to` stays falsy, so `joined` leaves out the dot as well.
  const target = to && resolveDeliveryTargetLabel(channel, to, conversations);
  return joined(resolveDeliveryChannelLabel(channel, accountId, channels), target);
}

export function resolveDeliveryChannelLabel(channel: string, accountId?: string, channels: Channels = []): string {
  const option = channels.find(it => channelOptionMatchesSelection(it, channel, accountId));
  return option ? formatChannelOptionLabel(option, channels) : resolveChannelDisplayName(channel);
}

/** Names the bot too, if its platform has several. */
export function formatChannelOptionLabel(option: ScheduledTaskChannelOption, channels: Channels): string {
  // For a known platform the option's label is kept out of this name, because it serves below as
  // the name of the bot. Other channels show their label, or their value if that is empty.
  const isKnown = PlatformRegistry.isIMChannel(option.value);
  const platform = isKnown ? resolveChannelDisplayName(option.value) : option.label || option.value;
  // Options without an account are not counted, so one bot beside a general entry still shows just
  // the platform.
  const bots = channels.filter(({ value, accountId }) => value === option.value && accountId);
  if (!option.accountId || bots.length <= 1) return platform;
  // The position counts within the platform, from 1. With the bots 'a' and 'b', a blank label on
  // 'b' gives "Bot 2". It follows the order of `channels`, so another order gives other numbers.
  const position = bots.findIndex(({ accountId }) => accountId === option.accountId) + 1;
  return joined(platform, option.label.trim() || `${t('scheduledTasksFormInstanceFallback')} ${position}`);
}

/**
 * An absent account and an empty one count as the same, so a selection without an account finds
 * the option without one.
 */
export const channelOptionMatchesSelection = (
  option: ScheduledTaskChannelOption,
  channel: string,
  accountId?: string,
) => option.value === channel && (option.accountId ?? '') === (accountId ?? '');

export function resolveChannelDisplayName(channel: string): string {
  const platform = PlatformRegistry.platformOfChannel(channel);
  return platform ? t(platform) : channel;
}

export function formatConversationOptionLabel(option: ScheduledTaskConversationOption): string {
  const name = option.displayName?.trim() || imConversationDisplayName(option.conversationId);
  // The kind stored with the option wins, and the id is parsed only when there is none.
  const kind = conversationPeerKindLabel(option.peerKind ?? parseImConversationId(option.conversationId).peerKind);
  return kind ? joined(kind, name) : name;
}

export function conversationPeerKindLabel(peerKind = ''): string {
  const key = PEER_KIND_TEXTS[peerKind];
  return key ? t(key) : '';
}

/** A stored target has only the last part of a conversation's id, and possibly other letters. */
export function conversationOptionMatchesValue(channel: string, conversationId: string, value: string): boolean {
  const id = conversationId.trim().toLowerCase();
  const chosen = value.trim().toLowerCase();
  // Without this an empty value would match an id that ends in a colon.
  if (!id || !chosen) return false;
  // The colon makes the match cover a whole part: 'oc_1' fits 'b:group:oc_1' but not
  // 'b:group:xoc_1'.
  if (id === chosen || parseImConversationId(id).peerId === chosen || id.endsWith(`:${chosen}`)) return true;
  // On this platform the text after a '|' is enough, so 'ou_1' fits 'a:direct:x|ou_1' here and not
  // on 'feishu'.
  return PlatformRegistry.platformOfChannel(channel) === 'yavi' && id.endsWith(`|${chosen}`);
}

export function resolveDeliveryTargetLabel(channel: string, to: string, conversations: Conversations = []): string {
  const option = conversations.find(it => conversationOptionMatchesValue(channel, it.conversationId, to));
  return option ? formatConversationOptionLabel(option) : imConversationDisplayName(to);
}

const joined = (text: string, more?: string) => (more ? `${text} · ${more}` : text);
