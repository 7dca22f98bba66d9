import type { CoworkMessage } from '@shared/cowork/records';
import {
  buildConversationTurns,
  buildDisplayItems,
  type ConversationTurn,
  reuseUnchangedTurns,
} from '@window/services/cowork/turns';
import { useMemo, useRef } from 'react';

/** The turns of a conversation. Those that a change does not concern stay the same records. */
export function useTurns(messages: readonly CoworkMessage[]): readonly ConversationTurn[] {
  const previous = useRef<readonly ConversationTurn[]>([]);
  return useMemo(() => {
    previous.current = reuseUnchangedTurns(previous.current, buildConversationTurns(buildDisplayItems(messages)));
    return previous.current;
  }, [messages]);
}
