/*
 * Draws a tool result that stands on its own as a status dot, a label and a one-line summary, with
 * the full text in a scrolling box below when there is any. The collapsed-display helper supplies
 * text, line count and size label; the message's metadata decides whether it looks like an error.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { t } from '@window/services/i18n';
import { classNames } from '@window/widgets';
import { getToolResultCollapsedDisplay, getToolResultLineCountSummary } from '../tools/result';

/** A result whose call is not known. */
export function OrphanToolResult({ message }: { message: CoworkMessage }) {
  const { text, hasText, lineCount, sizeLabel } = getToolResultCollapsedDisplay(message);
  // Either entry is enough, so an error text without the flag also turns the row red.
  const isError = !!(message.metadata?.isError || message.metadata?.error);
  const shown = hasText ? text : isError ? t('coworkToolNoErrorDetail') : '';
  // The line count wins, then the size label. Failing both, the summary repeats what the box
  // shows.
  const summary = lineCount > 0 ? getToolResultLineCountSummary(lineCount) : (sizeLabel ?? shown);
  return (
    <div className="py-1 pl-1 text-small">
      <div className="flex items-center gap-2">
        <span className={classNames('size-[7px] rounded-full', isError ? 'bg-danger' : 'bg-text-muted/60')} />
        <span className="font-medium text-text-secondary">{t('coworkToolResult')}</span>
        <span className="min-w-0 truncate text-text-muted">{summary}</span>
      </div>
      {shown && (
        <pre
          className={classNames(
            'mt-1 ml-4 max-h-64 overflow-auto rounded-lg border bg-surface p-3 font-mono break-words whitespace-pre-wrap',
            isError && 'text-danger',
          )}
        >
          {shown}
        </pre>
      )}
    </div>
  );
}
