import { useEffect, useRef, useState } from 'react';

export const AGENT_TASKS_TRANSITION_MS = 160;

interface TaskGroup {
  /** Duration of the folding animation. The tasks stay mounted until it ends. */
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
      // The animation needs a first frame in the folded state.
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
