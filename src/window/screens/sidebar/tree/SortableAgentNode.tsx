import { useSortable } from '@dnd-kit/sortable';
import { classNames } from '@window/widgets';
import type { PointerEvent, ReactNode } from 'react';

interface SortableAgentNodeProps {
  agent: { id: string };
  disabled: boolean;
  children: ReactNode;
}

/** The whole node is the handle; it moves up and down only. */
export function SortableAgentNode({ agent, disabled, children }: SortableAgentNodeProps) {
  const { setNodeRef, listeners, transform, transition, isDragging } = useSortable({ id: agent.id, disabled });
  return (
    <li
      ref={setNodeRef}
      onPointerDown={event => isHandle(event) && listeners?.onPointerDown?.(event)}
      className={classNames(
        'relative',
        !disabled && 'cursor-grab active:cursor-grabbing [&_button]:cursor-[inherit]',
        isDragging && 'z-10 bg-surface opacity-80',
      )}
      style={{ transform: transform ? `translate3d(0, ${Math.round(transform.y)}px, 0)` : undefined, transition }}
    >
      {children}
    </li>
  );
}

/** Dragging works on the whole node except the title field, and not on its menus, which are rendered elsewhere. */
const isHandle = ({ currentTarget, target }: PointerEvent) =>
  currentTarget.contains(target as Element) && !(target instanceof HTMLInputElement);
