import { recordOf } from '@shared/json';
import { pageStorage } from '@window/services/pageStorage';
import { useEffect, useState } from 'react';

const STORAGE_KEY = 'crubel-sidebar';
export const MIN_SIDEBAR_WIDTH = 200;
export const MAX_SIDEBAR_WIDTH = 420;
const USUAL_WIDTH = 244;
/** In such a window, sidebar and conversation have no room side by side. */
const NARROW_WINDOW = '(max-width: 700px)';

interface SidebarLayout {
  width: number;
  isCollapsed: boolean;
}

export function readSidebarLayout(): SidebarLayout {
  try {
    const stored: unknown = JSON.parse(pageStorage.read(STORAGE_KEY) ?? '{}');
    const { width, isCollapsed } = recordOf(stored);
    const isWidth = typeof width === 'number' && width >= MIN_SIDEBAR_WIDTH && width <= MAX_SIDEBAR_WIDTH;
    return { width: isWidth ? width : USUAL_WIDTH, isCollapsed: isCollapsed === true };
  } catch {
    return { width: USUAL_WIDTH, isCollapsed: false };
  }
}

/** The layout of the last use. A narrow window collapses the sidebar by itself, and opens it only for the moment. */
export function useSidebarLayout() {
  const [layout, setLayout] = useState(readSidebarLayout);
  const change = (changes: Partial<SidebarLayout>) =>
    setLayout(now => {
      const next = { ...now, ...changes };
      pageStorage.write(STORAGE_KEY, JSON.stringify(next));
      return next;
    });

  const [isNarrow, setIsNarrow] = useState(() => matchMedia(NARROW_WINDOW).matches);
  const [isOpenInNarrow, setIsOpenInNarrow] = useState(false);
  useEffect(() => {
    const query = matchMedia(NARROW_WINDOW);
    const follow = () => {
      setIsNarrow(query.matches);
      setIsOpenInNarrow(false);
    };
    query.addEventListener('change', follow);
    return () => query.removeEventListener('change', follow);
  }, []);
  const isCollapsed = isNarrow ? !isOpenInNarrow : layout.isCollapsed;
  const collapse = (isCollapsed: boolean) => (isNarrow ? setIsOpenInNarrow(!isCollapsed) : change({ isCollapsed }));

  return {
    width: layout.width,
    isCollapsed,
    setWidth: (width: number) => change({ width }),
    toggle: () => collapse(!isCollapsed),
    expand: () => collapse(false),
    /** Call this when something else is to be seen. */
    makeRoom: () => setIsOpenInNarrow(false),
  };
}
