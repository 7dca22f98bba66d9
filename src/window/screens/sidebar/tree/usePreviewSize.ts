import { useAppSelector } from '@window/state/store';
import { type RefObject, useLayoutEffect, useState } from 'react';
import { AgentSidebarPageSize } from './state/agentLists';

const TASK_HEIGHT = 32;
/** The heading, the agent's own row, and the button for more tasks. */
const OTHER_HEIGHT = 104;

/** Returns how many tasks an agent shows at first. If there is only one agent, its tasks fill the tree. */
export function usePreviewSize(tree: RefObject<HTMLElement | null>): number {
  const isAlone = useAppSelector(({ agent }) => agent.agents.filter(({ enabled }) => enabled).length === 1);
  const [height, setHeight] = useState(0);
  useLayoutEffect(() => {
    const measure = () => setHeight(tree.current!.clientHeight);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(tree.current!);
    return () => observer.disconnect();
  }, [tree]);
  const fitting = isAlone ? Math.floor((height - OTHER_HEIGHT) / TASK_HEIGHT) : 0;
  return Math.max(AgentSidebarPageSize.Preview, fitting);
}
