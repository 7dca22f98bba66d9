/*
 * Offers the technical text of an error behind a button, folded at first. The shared formatter
 * turns the detail into plain text, and that same text is both shown and given to the copy button,
 * so a reader copies exactly what is on the screen.
 */
import { formatCoworkErrorDetailText } from '@shared/cowork/errors/errorDetail';
import type { CoworkErrorDetail } from '@shared/cowork/records';
import { t } from '@window/services/i18n';
import { ChevronRightIcon, classNames } from '@window/widgets';
import { MessageCopyButton } from '@window/widgets/text';
import { useState } from 'react';

export function SystemErrorTechnicalDetail({ detail }: { detail: CoworkErrorDetail }) {
  const [isOpen, setOpen] = useState(false);
  const text = formatCoworkErrorDetailText(detail);
  // A detail that formats to nothing gets no button. The return stands after `useState`, since
  // hooks must run in the same order at every render.
  if (!text) return null;
  return (
    <div className="mt-1.5 text-small">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="-ml-1 flex items-center gap-1 rounded px-1 text-text-muted hover:text-foreground"
      >
        <ChevronRightIcon className={classNames('size-3.5 transition-transform', isOpen && 'rotate-90')} />
        {t('coworkErrorTechnicalDetails')}
      </button>
      {isOpen && (
        <div className="relative mt-1.5">
          <pre className="max-h-48 overflow-auto rounded-md border bg-surface p-3 pr-10 font-mono break-words whitespace-pre-wrap text-text-secondary">
            {text}
          </pre>
          <div className="absolute top-1 right-1">
            <MessageCopyButton content={text} />
          </div>
        </div>
      )}
    </div>
  );
}
