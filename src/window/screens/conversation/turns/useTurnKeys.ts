import { type ConversationTurn, getTurnMessageIds } from '@window/services/cowork/turns';
import { useRef } from 'react';
import { getItemId } from '../assistant/items';

/**
 * Returns stable React keys for the turns. The id of the first loaded turn changes when its earlier messages are
 * loaded, but it must not be remounted while somebody reads it.
 */
export function useTurnKeys(turns: readonly ConversationTurn[]): readonly string[] {
  const keyByFirstMessage = useRef(new Map<string, string>()).current;
  const firstMessage = useRef<string>(undefined);
  const keyOf = (messageId: string) => keyByFirstMessage.get(messageId) ?? messageId;

  const firstMessages = turns.map(firstMessageOf);
  const earlier = firstMessage.current;
  if (earlier && !firstMessages.includes(earlier)) {
    const position = turns.findIndex(turn => getTurnMessageIds(turn).has(earlier));
    if (position >= 0) keyByFirstMessage.set(firstMessages[position]!, keyOf(earlier));
  }
  firstMessage.current = firstMessages[0];
  return firstMessages.map(keyOf);
}

const firstMessageOf = ({ id, userMessage, assistantItems: [first] }: ConversationTurn) =>
  userMessage || !first ? id : getItemId(first);
