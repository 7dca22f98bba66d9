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
 * Items are drawn in runs of fixed length. When earlier items of a turn are loaded, padding in front keeps the drawn
 * ones in their runs, so React does not remount them and unfolded blocks stay open.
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

/** A tool result without its call is merged into the call when that is loaded. */
const hasMessage = (item: AssistantItem, id?: string) =>
  getItemId(item) === id || (item.type === 'tool_group' && !!id && item.group.toolResult?.id === id);
