import { type ConversationTurn, getTurnMessageIds } from '@window/services/cowork/turns';
import { useRef } from 'react';
import { getItemId } from '../assistant/items';

/**
 * By what the turns are known on screen. The first one often began before the loaded messages. When these come in, it
 * gets its beginning and another id, but whoever reads in it must not lose it.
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
