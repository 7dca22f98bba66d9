/*
 * Turns a system message into one of two looks: a divider for a compaction of the context, or a
 * bordered notice with an icon. The text is worked out first, because both need it. An error
 * notice can also carry a line about the model and a foldable technical detail, which both come
 * from the parsed error detail.
 */
import { ContextCompactionStatus } from '@shared/cowork/enums';
import { parseCoworkErrorDetail } from '@shared/cowork/errors/errorDetail';
import type { CoworkMessage } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import { getContextCompactionMessageLabel, isContextCompactionMessage } from '@window/services/cowork/turns';
import { classNames } from '@window/widgets';
import { MarkdownContent } from '@window/widgets/text';
import { Info, TriangleAlert } from 'lucide-react';
import { buildErrorModelLine } from './errorModel';
import { SystemErrorTechnicalDetail } from './SystemErrorTechnicalDetail';
import { getSystemMessageText, isErrorMessage } from './systemText';

/** A notice of the program: an error, a reminder, a compaction of the context. */
export function SystemRow({ message }: { message: CoworkMessage }) {
  const text = getSystemMessageText(message);
  // Comes before the check for empty text, so a compaction gets its divider even when the message
  // has no text.
  if (isContextCompactionMessage(message)) {
    const isRunning = message.metadata?.status === ContextCompactionStatus.Running;
    return <CompactionDivider label={getContextCompactionMessageLabel(message, text)} isRunning={isRunning} />;
  }
  if (!hasText(text)) return null;

  const isError = isErrorMessage(message);
  // The detail is parsed apart from `isError`: the colours follow the error text, the extra lines
  // follow the detail, and one can be there without the other.
  const detail = parseCoworkErrorDetail(message.metadata?.errorDetail);
  // Stays undefined when the detail names neither a model nor a source, and the line is then left
  // out.
  const modelLine = detail && buildErrorModelLine(detail);
  const Icon = isError ? TriangleAlert : Info;
  return (
    <div
      className={classNames(
        'my-2 flex gap-3 rounded-lg border px-3.5 py-3',
        isError ? 'border-danger/40 bg-danger/6' : 'bg-surface',
      )}
    >
      <Icon
        aria-hidden="true"
        className={classNames('mt-1 size-4 shrink-0', isError ? 'text-danger' : 'text-text-muted')}
      />
      <div className="min-w-0 flex-1">
        <MarkdownContent content={text} spacing="compact" />
        {modelLine && <div className="mt-1 text-small text-text-muted">{modelLine}</div>}
        {detail && <SystemErrorTechnicalDetail detail={detail} />}
      </div>
    </div>
  );
}

/**
 * The label sits between two rules of equal width and pulses while the compaction runs.
 */
function CompactionDivider({ label, isRunning }: { label: string; isRunning: boolean }) {
  return (
    <div className="my-4 flex items-center gap-3 text-small text-text-muted">
      <span className="h-px flex-1 bg-border" />
      <span className={classNames(isRunning && 'animate-pulse')}>{label}</span>
      <span className="h-px flex-1 bg-border" />
    </div>
  );
}
