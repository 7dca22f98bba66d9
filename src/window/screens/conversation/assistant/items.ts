import {
  type AssistantItem,
  isContextCompactionMessage,
  isRenderableAssistantOrSystemMessage,
} from '@window/services/cowork/turns';
import { useRef } from 'react';

export const isCall = (item: AssistantItem | undefined) => item?.type === 'tool_group';

export const getItemId = (item: AssistantItem) =>
  item.type === 'tool_group' ? item.group.toolUse.id : item.message.id;

/** Answers and notices without anything to show are left out. */
export const isVisibleItem = (item: AssistantItem): boolean =>
  (item.type !== 'assistant' && item.type !== 'system') ||
  isRenderableAssistantOrSystemMessage(item.message) ||
  isContextCompactionMessage(item.message);

/**
 * A turn may get its earlier items later. Room is left in front of them, so that those on screen stay in the runs in
 * which they were first drawn, and what was unfolded in them stays open.
 */
export function useInPlace(items: readonly AssistantItem[], runLength: number) {
  const first = useRef<string>(undefined);
  const position = items.findIndex(item => hasMessage(item, first.current));
  if (position < 0) first.current = items[0] && getItemId(items[0]);
  const cameBefore = Math.max(0, position);
  const firstRun = Math.ceil(cameBefore / runLength);
  const room = Array<undefined>(firstRun * runLength - cameBefore).fill(undefined);
  return { items: [...room, ...items], firstRun };
}

/** A result that was alone joins its call when that comes in. */
const hasMessage = (item: AssistantItem, id?: string) =>
  getItemId(item) === id || (item.type === 'tool_group' && !!id && item.group.toolResult?.id === id);
