import { shouldSuppressHeartbeatText } from '@shared/cowork/internalTraffic';
import type { CoworkMessage, CoworkMessageMetadata } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import { extractGatewayHistoryEntries, type GatewayHistoryEntry } from '../history/gatewayHistory';
import { type ConversationEntry, isSameHistoryEntry } from '../history/reconciliation';

/** Compares the history of one run of a scheduled job with the conversation that shows all its runs. */

export interface CronRunHistoryEntry extends ConversationEntry {
  metadata: CoworkMessageMetadata;
}

export interface CronRunLocalEntry extends ConversationEntry {
  id: string;
}

type Role = ConversationEntry['role'];

/** What a message of a run is marked with. The prompt gets the mark when the run begins, the others with the import. */
export const cronRunMark = (runKey: string): CoworkMessageMetadata => ({ openclawCronRunSessionKey: runKey });

/** Returns the run that a message belongs to. */
export function getCronRunHistorySessionKey(metadata: unknown): string | undefined {
  const key = isRecord(metadata) ? metadata.openclawCronRunSessionKey : undefined;
  return hasText(key) ? key.trim() : undefined;
}

export function buildCronRunHistoryEntries(history: unknown[], runKey: string): CronRunHistoryEntry[] {
  return extractGatewayHistoryEntries(history)
    .map(entry => ({ ...entry, text: entry.text.trim() }))
    .filter(({ role, text }) => isConversation(role) && text && !shouldSuppressHeartbeatText(role, text))
    .map(({ role, text, timestamp, ...answer }, index) => ({
      role: role as Role,
      text,
      metadata: { ...cronRunMark(runKey), openclawCronRunEntryIndex: index, ...costOf(answer) },
      ...(timestamp !== undefined && { timestamp }),
    }));
}

function costOf({ usage, model }: Pick<GatewayHistoryEntry, 'usage' | 'model'>): CoworkMessageMetadata {
  if (!usage && !model) return {};
  const { input, output } = usage ?? {};
  return {
    usage: {
      ...(input !== undefined && { inputTokens: input }),
      ...(output !== undefined && { outputTokens: output }),
    },
    model,
  };
}

export function buildCronRunLocalHistoryEntries(messages: CoworkMessage[]): CronRunLocalEntry[] {
  return messages.flatMap(({ id, type, content, timestamp, metadata }) => {
    const text = content.trim();
    if (!isConversation(type) || !text || shouldSuppressHeartbeatText(type, text)) return [];
    return [{ id, role: type, text, timestamp, metadata }];
  });
}

const isConversation = (role: string): role is Role => role === 'user' || role === 'assistant';

/** Whether the run's history was imported. Then its messages also have their places in it. */
export const hasCronRunHistoryForSession = (messages: CoworkMessage[], runKey: string) =>
  messages.some(
    ({ metadata }) =>
      getCronRunHistorySessionKey(metadata) === runKey && typeof metadata?.openclawCronRunEntryIndex === 'number',
  );

/** Whether the history contains the whole local conversation, in the same order. */
function isLocalConversationCoveredByCronHistory(local: ConversationEntry[], history: ConversationEntry[]): boolean {
  let found = 0;
  for (const entry of history) {
    if (found < local.length && isSameHistoryEntry(local[found]!, entry)) found++;
  }
  return found === local.length;
}

export const shouldReplaceLocalConversationWithCronHistory = (
  local: ConversationEntry[],
  history: ConversationEntry[],
  runKey: string,
) =>
  local.every(({ metadata }) => [undefined, runKey].includes(getCronRunHistorySessionKey(metadata))) &&
  isLocalConversationCoveredByCronHistory(local, history);

/** Finds the message that shows an entry of the history. `used` has the ids of those that show another entry. */
export const findCronRunHistoryLocalMatch = (
  entry: ConversationEntry,
  local: CronRunLocalEntry[],
  used: Set<string>,
  runKey: string,
) =>
  local.find(
    candidate =>
      !used.has(candidate.id) &&
      isSameHistoryEntry(candidate, entry) &&
      [undefined, runKey].includes(getCronRunHistorySessionKey(candidate.metadata)),
  );
