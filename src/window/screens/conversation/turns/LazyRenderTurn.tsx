import { type ComponentProps, useEffect, useRef, useState } from 'react';

const DEFAULT_ROOT_MARGIN = 600;
const UNKNOWN_HEIGHT = 80;

/** Pixels of each turn as it was last drawn. Kept, so that a conversation has its full height when it opens again. */
const heights = new Map<string, number>();

interface LazyRenderTurnProps extends ComponentProps<'div'> {
  turnId: string;
  /** How far outside the visible part a turn is still drawn, in pixels. */
  rootMargin?: number;
  alwaysRender?: boolean;
  /**
   * Draws the turn at once, because it appears where the user reads: a placeholder's guessed height would move the
   * text.
   */
  isNearAtFirst?: boolean;
}

/** Draws a turn while it is near the visible part; elsewhere an empty block of the same height stands for it. */
export function LazyRenderTurn({
  turnId,
  rootMargin = DEFAULT_ROOT_MARGIN,
  alwaysRender = false,
  isNearAtFirst = false,
  children,
  style,
  ...rest
}: LazyRenderTurnProps) {
  const wrapper = useRef<HTMLDivElement>(null);
  const [isNear, setNear] = useState(alwaysRender || isNearAtFirst);
  const isVisible = alwaysRender || isNear;

  useEffect(() => {
    if (alwaysRender) {
      setNear(true);
      return;
    }
    const element = wrapper.current!;
    const observer = new IntersectionObserver(reports => setNear(reports.at(-1)!.isIntersecting), {
      root: element.closest('[data-conversation-scroller]'),
      rootMargin: `${rootMargin}px 0px`,
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [alwaysRender, rootMargin]);

  useEffect(() => {
    if (!isVisible) return;
    const observer = new ResizeObserver(reports => {
      const { height } = reports.at(-1)!.contentRect;
      if (height > 0) heights.set(turnId, height);
    });
    observer.observe(wrapper.current!);
    return () => observer.disconnect();
  }, [isVisible, turnId]);

  const height = heights.get(turnId);
  return (
    <div ref={wrapper} style={isVisible ? style : { ...style, height, minHeight: height }} {...rest}>
      {isVisible ? children : <div className="bg-background" style={{ height: height ?? UNKNOWN_HEIGHT }} />}
    </div>
  );
}
