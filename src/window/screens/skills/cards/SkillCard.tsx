/*
 * Lays out the card that installed skills and marketplace entries share. The callers supply the
 * texts and buttons; the card itself only opens the details.
 */
import { ClampedText } from '@window/widgets';
import { GraduationCap } from 'lucide-react';
import type { ReactNode } from 'react';

interface SkillCardProps {
  name: string;
  description: string;
  /**
   * Falsy facts are dropped before joining, so callers can pass conditions directly: [false,
   * 'v1.2', 'May 3'] reads "v1.2 · May 3".
   */
  facts: (string | false | undefined)[];
  onOpen(): void;
  /** Buttons beside the name. */
  actions: ReactNode;
  /** Stands at the lower right. */
  footerAction?: ReactNode;
}

/**
 * The name button's after area is absolute and fills the list item because that is relative. The
 * wrappers of actions and footerAction are relative too and come later, so they lie above it;
 * without that, a click on their buttons would open the details instead.
 */
export function SkillCard({ name, description, facts, onOpen, actions, footerAction }: SkillCardProps) {
  return (
    <li className="relative flex min-w-0 flex-col gap-2 rounded-lg contain-layout border bg-surface-raised p-3.5 transition-colors hover:bg-surface-hover">
      <div className="flex h-7 items-center gap-2">
        <GraduationCap size={18} className="shrink-0 text-text-secondary" />
        {/* Its area covers the card; the other buttons lie above it. */}
        <button
          type="button"
          title={name}
          onClick={onOpen}
          className="min-w-0 flex-1 truncate text-left font-medium after:absolute after:inset-0"
        >
          {name}
        </button>
        <div className="relative flex shrink-0 items-center gap-1.5">{actions}</div>
      </div>
      {description && <ClampedText text={description} className="text-text-secondary" />}
      <div className="mt-auto flex min-h-7 items-center gap-2 text-small text-text-muted">
        <span className="min-w-0 flex-1 truncate">{facts.filter(Boolean).join(' · ')}</span>
        {footerAction && <div className="relative">{footerAction}</div>}
      </div>
    </li>
  );
}
