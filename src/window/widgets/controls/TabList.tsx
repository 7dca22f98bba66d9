/*
 * Draws the row of tab buttons only. Which tab is active is kept by the surrounding Radix root,
 * from which the triggers take their state.
 */
import { Tabs } from 'radix-ui';
import { classNames } from '../classNames';

interface TabListProps {
  label: string;
  /**
   * A `value` has to equal that of the `Tabs.Content` it opens, and be unique within the list.
   */
  tabs: { value: string; label: string }[];
  className?: string;
}

/** The tabs over a page or in a dialog. Stands in a `Tabs.Root`. */
export function TabList({ label, tabs, className }: TabListProps) {
  return (
    <Tabs.List aria-label={label} className={classNames('flex gap-5', className)}>
      {tabs.map(tab => (
        <Tabs.Trigger
          key={tab.value}
          value={tab.value}
          className="-mb-px h-9 border-transparent border-b-2 text-text-secondary transition-colors hover:text-foreground data-[state=active]:border-primary data-[state=active]:font-medium data-[state=active]:text-foreground"
        >
          {tab.label}
        </Tabs.Trigger>
      ))}
    </Tabs.List>
  );
}
