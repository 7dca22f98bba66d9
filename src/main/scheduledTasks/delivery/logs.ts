/*
 * Writes one debug line that follows a conversation list through its stages: as read, after
 * filtering by bot, and after removing duplicates. The counts cover whole lists, while groups and
 * bindings are shown as short samples with abbreviated ids.
 */
import type { IMSessionMapping, PlatformAgentBindings } from '@main/im/types';
import { ImPeerKind, parseImConversationId } from '@shared/im';

const LOGGED_ENTRIES = 8;
const LOGGED_WHOLE_CHARS = 16;

interface ConversationListing {
  channel: string;
  platform: string;
  accountId?: string;
  filterAccountId?: string;
  selectedAccountId?: string;
  raw: readonly IMSessionMapping[];
  filtered: readonly IMSessionMapping[];
  deduped: readonly IMSessionMapping[];
  bindings?: PlatformAgentBindings;
}

/** Shows why a conversation can't be chosen, without writing whole ids into the log. */
export function logChannelConversationList(listing: ConversationListing): void {
  const { channel, platform, raw, filtered, deduped, bindings } = listing;
  const selectedAccountId = listing.selectedAccountId?.trim();
  // The dropped groups are found by object identity, so the filtered list must hold the same
  // mapping objects as the raw one. Copies would all be reported as dropped.
  const summary = {
    channel,
    platform,
    accountId: summarizeAccountId(listing.accountId),
    filterAccountId: summarizeAccountId(listing.filterAccountId),
    selectedAccountId: summarizeAccountId(selectedAccountId),
    rawCount: raw.length,
    filteredCount: filtered.length,
    dedupedCount: deduped.length,
    bindingCount: Object.keys(bindings ?? {}).length,
    rawGroups: summarizeGroupMappings(raw),
    filteredGroups: summarizeGroupMappings(filtered),
    dedupedGroups: summarizeGroupMappings(deduped),
    droppedGroups: summarizeGroupMappings(raw.filter(mapping => !filtered.includes(mapping))),
    relevantBindings: summarizeRelevantBindings(bindings, platform, selectedAccountId),
  };
  console.debug('[ScheduledTask] listed channel conversations:', JSON.stringify(summary));
}

/**
 * Up to 16 characters are kept whole; 'oc_1234567890abcdef' has 19 and becomes 'oc_12345...cdef'.
 * A blank id counts as none, and JSON.stringify then omits its field.
 */
export function summarizeAccountId(id?: string): string | undefined {
  const text = id?.trim();
  if (!text) return undefined;
  return text.length > LOGGED_WHOLE_CHARS ? `${text.slice(0, 8)}...${text.slice(-4)}` : text;
}

function summarizeGroupMappings(mappings: readonly IMSessionMapping[]) {
  const groups = mappings.flatMap(({ imConversationId, agentId }) => {
    const { accountId, peerKind, peerId } = parseImConversationId(imConversationId);
    // Only groups whose id names no bot are listed, because these are the ones that filtering by
    // agent can remove.
    return peerKind === ImPeerKind.Group && !accountId ? [{ peerId: summarizeAccountId(peerId), agentId }] : [];
  });
  return groups.slice(0, LOGGED_ENTRIES);
}

function summarizeRelevantBindings(bindings: PlatformAgentBindings = {}, platform: string, accountId = '') {
  // Without a selected account the prefix is just 'feishu:', for instance, so the bindings of all
  // the platform's accounts match, besides the one for the platform itself.
  return Object.entries(bindings)
    .filter(([key]) => key === platform || key.startsWith(`${platform}:${accountId}`))
    .slice(0, LOGGED_ENTRIES)
    .map(([key, agentId]) => ({ key: summarizeAccountId(key), agentId }));
}
