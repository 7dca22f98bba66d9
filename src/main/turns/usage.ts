/*
 * Puts the price of an answer, in tokens, on the answer's stored row and announces the changed
 * row. Whichever way the numbers arrive, they are first brought into one shape by `readAnswerCost`
 * and then written by `applyUsageMetadataFromFinal`. `syncUsageMetadata` joins the two by asking
 * the gateway for recent history. Writing merges into the metadata that the row already has, and
 * nothing is stored when no row is found.
 */
import { extractGatewayMessageText } from '@main/sync';
import { shouldSuppressHeartbeatText } from '@shared/cowork/internalTraffic';
import type { CoworkMessageMetadata, CoworkMessageUsage } from '@shared/cowork/records';
import { extractAgentIdFromKey } from '@shared/cowork/sessionKeys';
import { hasText } from '@shared/cowork/text';
import { isRecord, recordOf } from '@shared/json';
import { contextPercent, resolveContextTokens } from './contextUsage';
import { FINAL, resolveAssistantMessageIdForUsage } from './messages/rows';
import { emit, type Turns } from './turns';

const HISTORY_LIMIT = 10;
const HISTORY_TIMEOUT_MS = 8_000;

interface AnswerCost extends CoworkMessageUsage {
  model?: string;
}

/** Stores token usage, model and agent with the answer's row. */
export async function applyUsageMetadataFromFinal(
  turns: Turns,
  sessionId: string,
  sessionKey: string,
  assistantMessageId: string | null,
  cost: AnswerCost,
): Promise<void> {
  const { inputTokens, outputTokens, cacheReadTokens, model } = cost;
  // Without input tokens, or with 0 of them, there is no share of the context to work out, so the
  // lookup is skipped and no percentage is stored.
  const contextTokens = inputTokens ? await resolveContextTokens(turns, sessionKey, model ?? '') : undefined;
  const percent = inputTokens ? contextPercent(inputTokens, contextTokens) : undefined;
  // Unknown counts are left out, but a count of 0 is kept.
  const usage: CoworkMessageUsage = {
    ...(inputTokens !== undefined && { inputTokens }),
    ...(outputTokens !== undefined && { outputTokens }),
    ...(cacheReadTokens !== undefined && { cacheReadTokens }),
  };
  const agentName = extractAgentIdFromKey(sessionKey);
  const changes: CoworkMessageMetadata = {
    ...FINAL,
    ...(Object.keys(usage).length > 0 && { usage }),
    ...(percent !== undefined && { contextPercent: percent }),
    ...(model && { model }),
    ...(agentName && { agentName }),
  };
  // The row is looked up after the wait above, so that the merge starts from its present metadata.
  const messageId = resolveAssistantMessageIdForUsage(turns, sessionId, assistantMessageId);
  const message = messageId && turns.store.getMessage(sessionId, messageId);
  if (!message) return;
  // The merge is shallow: a new `usage` replaces the earlier one whole, while keys missing from
  // `changes` stay.
  const metadata = { ...message.metadata, ...changes };
  turns.store.updateMessage(sessionId, message.id, { metadata });
  emit(turns.events, 'messageUpdate', sessionId, message.id, message.content, metadata);
  console.debug('[OpenClawRuntime] usage of an answer was noted.', { sessionId, ...cost, contextPercent: percent });
}

/** Reads the usage from the runtime's history, for a turn whose final message was missed. Never fails. */
export async function syncUsageMetadata(
  turns: Turns,
  sessionId: string,
  sessionKey: string,
  assistantMessageId: string,
): Promise<void> {
  try {
    // Without a client the answer is undefined, the list is empty and the function ends quietly.
    const answer = await turns.link
      .getGatewayClient()
      ?.request<{ messages?: unknown }>(
        'chat.history',
        { sessionKey, limit: HISTORY_LIMIT },
        { timeoutMs: HISTORY_TIMEOUT_MS },
      );
    const messages = Array.isArray(answer?.messages) ? answer.messages : [];
    const last = messages.findLast(message => isRecord(message) && message.role === 'assistant');
    const text = extractGatewayMessageText(last).trim();
    // Only the last assistant message is considered. If it is unfit, no older one is tried, as its
    // numbers would belong to another answer.
    if (!text || shouldSuppressHeartbeatText('assistant', text) || !isRecord(last?.usage)) return;
    const cost = readAnswerCost(last);
    if (cost.inputTokens === undefined && cost.outputTokens === undefined && !cost.model) return;
    await applyUsageMetadataFromFinal(turns, sessionId, sessionKey, assistantMessageId, cost);
  } catch (error) {
    console.debug('[OpenClawRuntime] syncUsageMetadata failed:', error);
  }
}

/** Reads token usage and model from an assistant message of the runtime. */
export function readAnswerCost(message: unknown): AnswerCost {
  if (!isRecord(message)) return {};
  const usage = recordOf(message.usage);
  // The order of the names decides: with `input` 5 and `inputTokens` 7 the result is 5. A value
  // that is not a number is passed over.
  const first = (...names: string[]) =>
    names.map(name => usage[name]).find(value => typeof value === 'number') as number | undefined;
  return {
    inputTokens: first('input', 'inputTokens'),
    outputTokens: first('output', 'outputTokens'),
    cacheReadTokens: first('cacheRead', 'cacheReadTokens', 'cache_read_input_tokens'),
    model: hasText(message.model) ? message.model : undefined,
  };
}
