/*
 * Draws one tab per name and reports the one picked by click or by arrow key. It keeps no state:
 * the caller passes the active index, and a pick shows once the caller passes the new one back.
 */
import { classNames } from '@window/widgets';
import type { KeyboardEvent } from 'react';

interface SheetTabsProps {
  names: readonly string[];
  active: number;
  onChoose(index: number): void;
}

export function SheetTabs({ names, active, onChoose }: SheetTabsProps) {
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    // The children are exactly the tabs, so an index finds its button. At either end there is no
    // neighbour, and like any other key the arrow is left to the browser.
    const next = step && event.currentTarget.children[active + step];
    if (!next) return;
    event.preventDefault();
    onChoose(active + step);
    (next as HTMLElement).focus();
  };
  return (
    <div role="tablist" className="flex shrink-0 gap-1 overflow-x-auto border-b px-2 py-1" onKeyDown={onKeyDown}>
      {names.map((name, index) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: two sheets may have one name in a damaged file
          key={index}
          type="button"
          role="tab"
          aria-selected={index === active}
          tabIndex={index === active ? 0 : -1}
          className={classNames(
            'shrink-0 rounded-md px-2.5 py-1 text-small whitespace-nowrap',
            index === active ? 'bg-surface-hover font-medium' : 'text-text-secondary hover:bg-surface-hover',
          )}
          onClick={() => onChoose(index)}
        >
          {name}
        </button>
      ))}
    </div>
  );
}
