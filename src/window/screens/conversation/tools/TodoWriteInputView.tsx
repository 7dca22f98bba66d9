/*
 * Draws a to-do list as read-only boxes with text, in the order given. The status alone decides
 * the look: a completed item gets a check mark and muted text.
 */
import { classNames } from '@window/widgets';
import { Check } from 'lucide-react';
import type { TodoWriteItem } from './todoList';

/**
 * Partial on purpose: a status without an entry here falls back to the muted border in the list
 * below. Adding a status therefore breaks nothing, but it looks like an item not yet begun.
 */
const BOXES: Partial<Record<TodoWriteItem['status'], string>> = {
  completed: 'border-success bg-success/15 text-success',
  in_progress: 'border-primary',
};

export function TodoWriteInputView({ items }: { items: readonly TodoWriteItem[] }) {
  return (
    <ul className="mx-1.5 mt-1 mb-2 flex flex-col gap-1.5">
      {items.map(({ primaryText, status }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a call never changes
        <li key={index} className="flex items-start gap-2 text-small">
          <span
            className={classNames(
              'mt-0.5 flex size-3.5 shrink-0 items-center justify-center rounded-[4px] border',
              BOXES[status] ?? 'border-text-muted/60',
            )}
          >
            {status === 'completed' && <Check aria-hidden="true" className="size-2.5" strokeWidth={3} />}
          </span>
          <span className={classNames('min-w-0 break-words', status === 'completed' && 'text-text-muted')}>
            {primaryText}
          </span>
        </li>
      ))}
    </ul>
  );
}
