import type { IMSessionMapping, PlatformAgentBindings } from '@main/im/types';
import { resolveAgentBinding } from '@shared/cowork/channelKeys';
import { ImPeerKind, parseImConversationId } from '@shared/im';
import { peerKeyOf } from './sessionEntries';

/** The runtime keeps the sessions of its heartbeats like conversations. */
const HEARTBEAT_ENDING = ':heartbeat';

/** Returns the agent that answers in a conversation. Give the mappings last used first. */
export function resolveConversationAgentIdFromMappings(
  mappings: readonly IMSessionMapping[],
  target: string,
  preferredAccountId?: string,
  { platform, platformAgentBindings }: { platform?: string; platformAgentBindings?: PlatformAgentBindings } = {},
): string | undefined {
  const peer = peerKeyOf(target);
  if (!peer) return undefined;
  const matching = mappings.filter(mapping => peerKeyOf(mapping.imConversationId) === peer && agentOf(mapping));
  if (preferredAccountId && platform) {
    const preferredAgent = resolveAgentBinding(platformAgentBindings, platform, preferredAccountId);
    const group = matching.find(mapping => isAccountlessGroupOrChannel(mapping) && agentOf(mapping) === preferredAgent);
    if (group) return preferredAgent;
  }
  const ofAccount = matching.find(
    ({ imConversationId }) =>
      preferredAccountId && parseImConversationId(imConversationId).accountId === preferredAccountId,
  );
  const found = ofAccount ?? matching[0];
  return found && agentOf(found);
}

/** Keeps the last used mapping of each conversation. An agent can reach it through several bots. */
export function dedupeConversationMappings(mappings: readonly IMSessionMapping[]): IMSessionMapping[] {
  const known = new Set<string>();
  return mappings.filter(({ imConversationId, agentId = '' }) => {
    const peer = peerKeyOf(imConversationId);
    const key = [agentId, parseImConversationId(imConversationId).peerKind ?? '', peer].join(':');
    if (peer.endsWith(HEARTBEAT_ENDING) || known.has(key)) return false;
    known.add(key);
    return true;
  });
}

/** Keeps the conversations of one bot. Groups name no bot, so the agent that the bot is bound to decides. */
export function filterConversationMappingsForSelectedAccount(
  mappings: readonly IMSessionMapping[],
  platform: string,
  selectedAccountId?: string,
  bindings?: PlatformAgentBindings,
): IMSessionMapping[] {
  const account = selectedAccountId?.trim();
  if (!account || !bindings) return [...mappings];
  const agent = resolveAgentBinding(bindings, platform, account);
  const kept = mappings.filter(
    mapping => !isAccountlessGroupOrChannel(mapping) || !agentOf(mapping) || agentOf(mapping) === agent,
  );
  const groups = new Set(
    kept.filter(isAccountlessGroupOrChannel).map(({ imConversationId }) => peerKeyOf(imConversationId)),
  );
  // A delivery to a group is also recorded as if it went to a person with the group's id.
  return kept.filter(({ imConversationId }) => {
    const { accountId, peerKind } = parseImConversationId(imConversationId);
    return !(accountId && peerKind === ImPeerKind.Direct && groups.has(peerKeyOf(imConversationId)));
  });
}

const agentOf = ({ agentId }: IMSessionMapping) => agentId?.trim();

function isAccountlessGroupOrChannel({ imConversationId }: IMSessionMapping): boolean {
  const { accountId, peerKind } = parseImConversationId(imConversationId);
  return !accountId && (peerKind === ImPeerKind.Group || peerKind === ImPeerKind.Channel);
}
