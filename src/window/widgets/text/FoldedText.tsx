/*
 * Shows the start of a long text unformatted, with a notice of its size and a button to see all of
 * it. It keeps no state: the parent decides in onExpand what replaces it.
 */
import { t } from '@window/services/i18n';
import { Button } from '../controls/Button';
import { formatContentSize, getLargeMarkdownPreview } from './largeText';

/** The beginning of a text that is too long to be shown unasked. */
export function FoldedText({ content, onExpand }: { content: string; onExpand(): void }) {
  // The size is taken from the string's length, which counts UTF-16 units and not bytes.
  return (
    <div className="overflow-hidden rounded-lg border bg-surface">
      <div className="flex items-center justify-between gap-3 border-b py-1 pr-1 pl-3 text-small text-text-secondary">
        {t('markdownLargePreviewNotice')} ({formatContentSize(content.length)})
        <Button look="quiet" size="small" onClick={onExpand}>
          {t('expand')}
        </Button>
      </div>
      <pre className="max-h-[420px] overflow-y-auto p-3 font-sans text-small whitespace-pre-wrap text-text-secondary">
        {getLargeMarkdownPreview(content)}
      </pre>
    </div>
  );
}
