import { isRecord } from '@shared/json';
import { pageStorage } from '@window/services/pageStorage';
import { useState } from 'react';

const STORAGE_KEY = 'crubel-sidebar';
export const MIN_SIDEBAR_WIDTH = 200;
export const MAX_SIDEBAR_WIDTH = 420;
const USUAL_WIDTH = 244;

interface SidebarLayout {
  width: number;
  isCollapsed: boolean;
}

export function readSidebarLayout(): SidebarLayout {
  try {
    const stored: unknown = JSON.parse(pageStorage.read(STORAGE_KEY) ?? '{}');
    const { width, isCollapsed } = isRecord(stored) ? stored : {};
    const isWidth = typeof width === 'number' && width >= MIN_SIDEBAR_WIDTH && width <= MAX_SIDEBAR_WIDTH;
    return { width: isWidth ? width : USUAL_WIDTH, isCollapsed: isCollapsed === true };
  } catch {
    return { width: USUAL_WIDTH, isCollapsed: false };
  }
}

/** Width and folding, as they were left at the last use. */
export function useSidebarLayout() {
  const [layout, setLayout] = useState(readSidebarLayout);
  const change = (changes: Partial<SidebarLayout>) =>
    setLayout(now => {
      const next = { ...now, ...changes };
      pageStorage.write(STORAGE_KEY, JSON.stringify(next));
      return next;
    });
  return {
    ...layout,
    setWidth: (width: number) => change({ width }),
    toggle: () => change({ isCollapsed: !layout.isCollapsed }),
    expand: () => change({ isCollapsed: false }),
  };
}
