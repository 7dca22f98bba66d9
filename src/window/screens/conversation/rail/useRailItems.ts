/*
 * The memo picks between three results: items built from the stored index, an empty list while
 * that index is awaited, and placeholder items when loading ended without one. The effect requests
 * the index only while the store has none for this session.
 */
import type { CoworkSession } from '@shared/cowork/records';
import { coworkService } from '@window/services/cowork';
import type { ConversationTurn } from '@window/services/cowork/turns';
import { useAppSelector } from '@window/state/store';
import { useEffect, useMemo, useState } from 'react';
import { buildPlaceholderRailItems, buildRailItems, type ConversationRailItem, createRailItemsBuilder } from './items';

/**
 * One shared array, so the result keeps its identity between renders while nothing is known.
 */
const NOT_KNOWN: readonly ConversationRailItem[] = [];

/** A line for every turn of the session, as soon as its index is loaded. */
export function useRailItems(
  { id, messages, messagesOffset, totalMessages }: CoworkSession,
  turns: readonly ConversationTurn[],
): readonly ConversationRailItem[] {
  const index = useAppSelector(({ cowork }) => cowork.messageRailIndexBySessionId[id]);
  const isLoading = useAppSelector(({ cowork }) => !!cowork.messageRailIndexLoadingBySessionId[id]);
  const [isUnavailable, setUnavailable] = useState(false);
  const [buildFromIndex] = useState(createRailItemsBuilder);
  const hasIndex = !!index;
  useEffect(() => {
    if (hasIndex) return;
    let isWanted = true;
    // This runs after a successful load too; the memo below asks for the index first, so the flag
    // counts only without one.
    void coworkService.loadSessionMessageRailIndex(id).then(() => isWanted && setUnavailable(true));
    return () => {
      isWanted = false;
    };
  }, [id, hasIndex]);

  return useMemo(() => {
    if (index) return buildFromIndex(index, turns);
    if (!isUnavailable || isLoading) return NOT_KNOWN;
    // Positions count from the start of the session: with an offset of 40, the third loaded
    // message gets 42.
    const positions = new Map(messages.map((message, position) => [message.id, messagesOffset + position]));
    return buildPlaceholderRailItems(totalMessages, buildRailItems(turns, positions));
  }, [buildFromIndex, index, isLoading, turns, isUnavailable, messages, messagesOffset, totalMessages]);
}
