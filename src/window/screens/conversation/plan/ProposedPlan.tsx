/*
 * Renders a proposed plan as Markdown in a titled box, with buttons to adjust or confirm it while
 * a decision is open.
 */
import { t } from '@window/services/i18n';
import { Button, PlanModeIcon } from '@window/widgets';
import { type LocalPathResolver, MarkdownContent } from '@window/widgets/text';

interface ProposedPlanProps {
  text: string;
  isGrowing: boolean;
  resolveLocalFilePath?: LocalPathResolver;
  /** Given while the plan waits for the user. */
  onConfirm?(): void;
  /**
   * Has no effect without `onConfirm`, which alone decides whether the row with both buttons
   * appears.
   */
  onAdjust?(): void;
}

/**
 * `content` collects the props not named here, `isGrowing` and `resolveLocalFilePath`, and goes to
 * `MarkdownContent` unchanged; a prop added later ends up there too unless it is taken out.
 */
export function ProposedPlan({ text, onConfirm, onAdjust, ...content }: ProposedPlanProps) {
  return (
    <section aria-label={t('coworkPlanTitle')} className="my-3 overflow-hidden rounded-xl border bg-surface">
      <div className="flex items-center gap-2 border-b px-4 py-2 font-medium text-text-secondary">
        <PlanModeIcon className="size-4.5" />
        {t('coworkPlanTitle')}
      </div>
      <MarkdownContent content={text} spacing="compact" className="px-4 py-3" {...content} />
      {onConfirm && (
        <div className="flex justify-end gap-2 border-t px-4 py-2.5">
          <Button onClick={onAdjust}>{t('coworkPlanAdjust')}</Button>
          <Button look="primary" onClick={onConfirm}>
            {t('coworkPlanConfirm')}
          </Button>
        </div>
      )}
    </section>
  );
}
