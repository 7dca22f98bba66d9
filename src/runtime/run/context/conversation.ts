import { newestInstructions } from '../../sessions/instructions';
import { hiddenMessage, type StoredMessage } from '../../sessions/message';
import type { Transcript } from '../../sessions/transcript';
import type { Tool } from '../../tools/types';
import type { Scene } from '../scene';
import { messageTokens, sumTokens, textTokens } from './tokens';

/** What the model is shown: what earlier compactions left in words, then everything said since. */
export function conversationOf(transcript: Transcript): StoredMessage[] {
  const { messages, instructions } = transcript;
  const summary = transcript.checkpoints.at(-1)?.summary;
  const opening = [
    newestInstructions(messages) ? undefined : instructions,
    summary &&
      `[Summary of the earlier conversation]\n${summary}\n[End of the summary. The request and what came last follow as they were.]`,
  ].filter(Boolean);
  return opening.length ? [hiddenMessage(opening.join('\n\n')), ...messages] : messages;
}

const toolSizes = new WeakMap<readonly Tool[], number>();

/** The part of every request that no compaction makes smaller. */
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

/** About how many tokens the next request will take: the provider's own count as far as it goes. */
export function requestTokens(scene: Pick<Scene, 'system' | 'tools' | 'transcript'>): number {
  const { transcript } = scene;
  const compactedAt = transcript.checkpoints.at(-1)?.createdAt ?? 0;
  const { messages } = transcript;
  let since = 0;
  for (const message of messages.toReversed()) {
    if (message.timestamp <= compactedAt) break;
    if (message.role === 'assistant' && message.usage?.totalTokens) return message.usage.totalTokens + since;
    since += messageTokens(message);
  }
  return fixedTokens(scene) + sumTokens(conversationOf(transcript));
}
