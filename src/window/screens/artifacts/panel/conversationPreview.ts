/*
 * Picks the last few messages worth showing and reduces each to plain text of limited length. It
 * walks back from the newest and stops when it has enough, and each text is cut before its
 * markdown is removed, so neither a long conversation nor a long answer makes it slow.
 */
import { CoworkMessageType } from '@shared/cowork/enums';
import { stripCoworkRailPreviewMarkdown } from '@shared/cowork/railPreview';
import type { CoworkMessage } from '@shared/cowork/records';
import { parseUserMessageForDisplay } from '@window/services/cowork/turns';

const EXPANDED_CONVERSATION_PREVIEW_ITEM_LIMIT = 6;
const EXPANDED_CONVERSATION_PREVIEW_ITEM_MAX_LENGTH = 400;
const EXPANDED_CONVERSATION_PREVIEW_COLLAPSED_MAX_LENGTH = 160;

export interface ConversationPreviewItem {
  id: string;
  role: 'user' | 'assistant';
  /**
   * The whole text; only the summary is shortened.
   */
  content: string;
  /** The beginning, in one line. */
  summary: string;
}

export interface ConversationPreview {
  /**
   * The last of the items again, but with a shorter summary that suits a single line.
   */
  latest: ConversationPreviewItem;
  /** Oldest first. */
  items: ConversationPreviewItem[];
}

/** What was said last, for a user who sees only a result. */
export function getExpandedConversationPreview(messages: readonly CoworkMessage[]): ConversationPreview | undefined {
  const items: ConversationPreviewItem[] = [];
  for (let index = messages.length - 1; index >= 0; index--) {
    const { id, type, content: text, metadata } = messages[index]!;
    const isUser = type === CoworkMessageType.User;
    // Keeps what users and the assistant said; tool results, system messages and thoughts are
    // passed over.
    if (!isUser && (type !== CoworkMessageType.Assistant || metadata?.isThinking)) continue;
    const content = isUser ? parseUserMessageForDisplay(text) : text;
    const summary = summarise(content, EXPANDED_CONVERSATION_PREVIEW_ITEM_MAX_LENGTH);
    // Blank messages don't use up one of the places.
    if (!summary) continue;
    // Added in front, because the walk goes from new to old.
    items.unshift({ id, role: isUser ? 'user' : 'assistant', content, summary });
    if (items.length === EXPANDED_CONVERSATION_PREVIEW_ITEM_LIMIT) break;
  }
  const newest = items.at(-1);
  if (!newest) return undefined;
  // Made from the summary, which is already stripped, so this only cuts it from at most 400
  // characters to 160.
  const summary = summarise(newest.summary, EXPANDED_CONVERSATION_PREVIEW_COLLAPSED_MAX_LENGTH);
  return { latest: { ...newest, summary }, items };
}

/** An answer may be long, and this runs with each of its words. */
const summarise = (text: string, maxLength: number): string =>
  stripCoworkRailPreviewMarkdown(text.trimStart().slice(0, maxLength * 4)).slice(0, maxLength);
