import { useEffect, useRef, useState } from 'react';

export const AGENT_TASKS_TRANSITION_MS = 160;

interface TaskGroup {
  /** Tasks stay drawn until they have folded away. */
  isDrawn: boolean;
  isVisible: boolean;
  isMoving: boolean;
}

/** Unfolds and folds an agent's tasks. */
export function useTaskGroupTransition(isExpanded: boolean): TaskGroup {
  const [group, setGroup] = useState<TaskGroup>({ isDrawn: isExpanded, isVisible: isExpanded, isMoving: false });
  const wasExpanded = useRef(isExpanded);

  useEffect(() => {
    if (wasExpanded.current === isExpanded) return;
    wasExpanded.current = isExpanded;
    let frame = 0;
    setGroup({ isDrawn: true, isVisible: false, isMoving: true });
    if (isExpanded) {
      // The first frame draws them folded; only from there can they unfold.
      frame = requestAnimationFrame(() => {
        frame = requestAnimationFrame(() => setGroup({ isDrawn: true, isVisible: true, isMoving: true }));
      });
    }
    const timer = setTimeout(
      () => setGroup({ isDrawn: isExpanded, isVisible: isExpanded, isMoving: false }),
      AGENT_TASKS_TRANSITION_MS,
    );
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [isExpanded]);

  return group;
}
