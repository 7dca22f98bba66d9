/*
 * Turns a message list into conversation turns, working from the result of the previous run, which
 * is held in a ref.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import {
  buildConversationTurns,
  buildDisplayItems,
  type ConversationTurn,
  replaceLastAnswer,
  reuseUnchangedTurns,
} from '@window/services/cowork/turns';
import { useMemo, useRef } from 'react';

/** The turns of a conversation. Those that a change does not concern stay the same records. */
export function useTurns(messages: readonly CoworkMessage[]): readonly ConversationTurn[] {
  const previous = useRef<{ messages: readonly CoworkMessage[]; turns: readonly ConversationTurn[] }>(undefined);
  return useMemo(() => {
    const { messages: before, turns: old } = previous.current ?? { messages: [], turns: [] };
    // The full rebuild runs only if replaceLastAnswer gives null or undefined.
    const turns =
      replaceLastAnswer(old, before, messages) ??
      reuseUnchangedTurns(old, buildConversationTurns(buildDisplayItems(messages)));
    // Stored as a pair, because the next run needs the old turns together with the messages they
    // were built from.
    previous.current = { messages, turns };
    return turns;
  }, [messages]);
}
