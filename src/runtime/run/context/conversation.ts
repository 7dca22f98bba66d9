/*
 * Puts together the messages for the model and estimates their size. `requestTokens` uses the
 * provider's last count where it still holds, and otherwise adds `fixedTokens` to the estimate for
 * `conversationOf`.
 */
import { newestInstructions } from '../../sessions/instructions';
import { hiddenMessage, type StoredMessage } from '../../sessions/message';
import type { Transcript } from '../../sessions/transcript';
import type { Tool } from '../../tools/types';
import type { Scene } from '../scene';
import { messageTokens, sumTokens, textTokens } from './tokens';

/** Returns what the model sees: the summary of earlier messages, then everything since. */
export function conversationOf(transcript: Transcript): StoredMessage[] {
  const { messages, instructions } = transcript;
  const summary = transcript.checkpoints.at(-1)?.summary;
  // The remembered instructions are needed only once no message contains any; otherwise the model
  // would get two sets.
  const opening = [
    newestInstructions(messages) ? undefined : instructions,
    summary &&
      `[Summary of the earlier conversation]\n${summary}\n[End of the summary. The request and what came last follow as they were.]`,
  ].filter(Boolean);
  // Without an opening this is the transcript's own array, not a copy.
  return opening.length ? [hiddenMessage(opening.join('\n\n')), ...messages] : messages;
}

/**
 * Keyed by the array itself, so a list of tools must not change once counted.
 */
const toolSizes = new WeakMap<readonly Tool[], number>();

/** Size of the system prompt and the tools, which compaction can't reduce. */
export function fixedTokens({ system, tools }: Pick<Scene, 'system' | 'tools'>): number {
  let size = toolSizes.get(tools);
  if (size === undefined) {
    size = textTokens(
      JSON.stringify(tools.map(({ name, description, parameters }) => [name, description, parameters])),
    );
    toolSizes.set(tools, size);
  }
  return size + textTokens(system);
}

/** Estimates the size of the next request, based on the provider's last count. */
export function requestTokens(scene: Pick<Scene, 'system' | 'tools' | 'transcript'>): number {
  const { transcript } = scene;
  const compactedAt = transcript.checkpoints.at(-1)?.createdAt ?? 0;
  const { messages } = transcript;
  let since = 0;
  for (const message of messages.toReversed()) {
    // Messages kept by a compaction still carry counts from the longer conversation before it.
    if (message.timestamp <= compactedAt) break;
    // For example, a count of 30,050 followed by a result of 6,297 gives 36,347.
    if (message.role === 'assistant' && message.usage?.totalTokens) return message.usage.totalTokens + since;
    since += messageTokens(message);
  }
  return fixedTokens(scene) + sumTokens(conversationOf(transcript));
}
