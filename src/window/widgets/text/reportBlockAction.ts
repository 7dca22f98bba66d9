import { reportAnalytics } from '@window/services/analytics';

/** What the user did with a part of an answer: a thought, a tool call, code. */
export function reportConversationBlockAction(
  actionType: string,
  blockType: 'thinking' | 'tool' | 'code',
  params: Record<string, string | number | boolean | undefined> = {},
): void {
  reportAnalytics({ action: 'vudizizad_conversation_block_action', actionType, blockType, ...params });
}
