/*
 * Offers the ready-made task templates as a grid of cards, with an optional last card for a blank
 * task. Nothing is created here: a click hands the template, or the wish for a blank one, to the
 * caller. TemplateCard and the grid's class are exported, so other screens can use the same look.
 */
import { t } from '@window/services/i18n';
import {
  SCHEDULED_TASK_TEMPLATES,
  type ScheduledTaskTemplate,
  type ScheduledTaskTemplateIcon,
} from '@window/services/scheduledTasks/templates';
import {
  Briefcase,
  CalendarDays,
  ChartNoAxesColumn,
  Clock,
  Code,
  type LucideIcon,
  Newspaper,
  Plus,
  ReceiptText,
} from 'lucide-react';
import type { ReactNode } from 'react';

/**
 * The Record type demands an entry for each icon name, so a name added to the union fails type
 * checking until it has a component here.
 */
export const templateIconComponents: Record<ScheduledTaskTemplateIcon, LucideIcon> = {
  newspaper: Newspaper,
  briefcase: Briefcase,
  calendar: CalendarDays,
  report: ChartNoAxesColumn,
  code: Code,
  reminder: ReceiptText,
};

/**
 * As many columns as fit, each at least 20rem wide: with a gap of 0.75rem, three need 3 × 20 + 2 ×
 * 0.75 = 61.5rem. The min() with 100% lets a single column shrink in a narrower container instead
 * of overflowing it. The task cards use the same grid, so both line up.
 */
export const CARD_GRID = 'grid grid-cols-[repeat(auto-fill,minmax(min(20rem,100%),1fr))] gap-3';

interface TemplateGalleryProps {
  onCreateFromTemplate(template: ScheduledTaskTemplate): void;
  /**
   * Without this callback the blank card is left out.
   */
  onCreateBlank?(): void;
  /**
   * Shown unless the caller passes false.
   */
  showHeader?: boolean;
}

/**
 * The list items are flex containers, so the cards in one row stretch to the same height even when
 * their descriptions differ in length.
 */
export function TemplateGallery({ onCreateFromTemplate, onCreateBlank, showHeader = true }: TemplateGalleryProps) {
  return (
    <section className="flex flex-col gap-3">
      {showHeader && (
        <h2 className="flex items-center gap-3 text-small text-text-muted after:h-px after:flex-1 after:bg-border">
          {t('scheduledTasksTemplatesSection')}
        </h2>
      )}
      <ul className={CARD_GRID}>
        {SCHEDULED_TASK_TEMPLATES.map(template => (
          <li key={template.id} className="flex">
            <TemplateCard template={template} lines="line-clamp-2" onClick={() => onCreateFromTemplate(template)} />
          </li>
        ))}
        {onCreateBlank && (
          <li className="flex">
            <button
              type="button"
              onClick={onCreateBlank}
              className="flex w-full items-center gap-3 rounded-lg border border-dashed p-3.5 text-left transition-colors hover:bg-surface-hover"
            >
              <IconPlate>
                <Plus size={16} />
              </IconPlate>
              <span>
                <span className="block font-medium">{t('scheduledTasksBlankCreate')}</span>
                <span className="text-text-muted">{t('scheduledTasksBlankCreateHint')}</span>
              </span>
            </button>
          </li>
        )}
      </ul>
    </section>
  );
}

interface TemplateCardProps {
  /**
   * Carries translation keys, not texts; they are looked up when the card is drawn.
   */
  template: ScheduledTaskTemplate;
  /** How much of the description is shown. */
  lines: string;
  onClick(): void;
}

/**
 * The value of lines goes straight into the class list. It must be a complete class name such as
 * line-clamp-2, because Tailwind finds classes by reading the source and would miss one put
 * together from pieces.
 */
export function TemplateCard({ template, lines, onClick }: TemplateCardProps) {
  // The capital letter matters: JSX takes a lower-case tag for an HTML element, not for a variable
  // that holds a component.
  const Icon = templateIconComponents[template.icon];
  return (
    <button
      type="button"
      onClick={onClick}
      className="flex w-full items-start gap-3 rounded-lg border bg-surface-raised p-3.5 text-left transition-colors hover:bg-surface-hover"
    >
      <IconPlate>
        <Icon size={16} />
      </IconPlate>
      <span className="min-w-0 flex-1">
        <span className="block truncate font-medium">{t(template.titleKey)}</span>
        <span className={`text-text-secondary ${lines}`}>{t(template.descriptionKey)}</span>
        <span className="mt-1.5 flex items-center gap-1.5 text-small text-text-muted">
          <Clock size={12} />
          <span className="truncate">{t(template.scheduleLabelKey)}</span>
        </span>
      </span>
    </button>
  );
}

/**
 * The fixed size and shrink-0 keep the square from being squeezed by a long title beside it.
 */
const IconPlate = ({ children }: { children: ReactNode }) => (
  <span className="flex size-8 shrink-0 items-center justify-center rounded-md bg-surface-hover text-text-secondary">
    {children}
  </span>
);
