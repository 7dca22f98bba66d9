import { type ReactNode, useEffect, useRef, useState } from 'react';

const STEP = 24;

interface CardListProps<Item> {
  items: readonly Item[];
  children(item: Item): ReactNode;
}

/** Draws a long list only as far as the user has scrolled, so that a search answers at once. */
export function CardList<Item>({ items, children }: CardListProps<Item>) {
  const [count, setCount] = useState(STEP);
  const end = useRef<HTMLLIElement>(null);
  const hasMore = items.length > count;

  // biome-ignore lint/correctness/useExhaustiveDependencies: after each step the end may still be in view
  useEffect(() => {
    if (!end.current) return;
    const grow = ([entry]: IntersectionObserverEntry[]) => entry?.isIntersecting && setCount(count => count + STEP);
    const observer = new IntersectionObserver(grow, { rootMargin: '400px' });
    observer.observe(end.current);
    return () => observer.disconnect();
  }, [count, hasMore]);

  return (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(20rem,100%),1fr))] gap-3 empty:hidden">
      {items.slice(0, count).map(children)}
      {hasMore && <li ref={end} aria-hidden="true" />}
    </ul>
  );
}
