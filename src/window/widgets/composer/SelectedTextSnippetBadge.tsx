import type { CoworkSelectedTextSnippet } from '@shared/cowork/records';
import { t } from '@window/services/i18n';
import { TextQuote, X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { classNames } from '../classNames';
import { IconButton } from '../controls/IconButton';
import { FLOATING_PANEL } from '../floating/looks';
import { getSourceLabel, panelWidthOf } from './selectedTextLook';

interface SelectedTextSnippetBadgeProps {
  snippets: readonly CoworkSelectedTextSnippet[];
  /** The edge of the badge that the list keeps to. */
  align: 'left' | 'right';
  onClear?(): void;
  onRemove?(snippetId: string): void;
  onLocate?(sourceMessageId: string): void;
}

/** Counts the excerpts that go with a message, and unfolds them into a list. */
export function SelectedTextSnippetBadge(props: SelectedTextSnippetBadgeProps) {
  const { snippets, align, onClear, onRemove } = props;
  const [isOpen, setIsOpen] = useState(false);
  const badge = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!isOpen) return;
    const onPointerDown = ({ target }: PointerEvent) => {
      if (!badge.current?.contains(target as Node)) setIsOpen(false);
    };
    document.addEventListener('pointerdown', onPointerDown);
    return () => document.removeEventListener('pointerdown', onPointerDown);
  }, [isOpen]);
  if (snippets.length === 0) return null;

  const clear = () => {
    setIsOpen(false);
    if (onClear) onClear();
    else for (const { id } of snippets) onRemove?.(id);
  };
  return (
    <div ref={badge} className="group/excerpts relative inline-flex max-w-full">
      <div className="flex h-7 items-center rounded-full border bg-surface-raised text-small text-text-secondary">
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
          className="flex h-full items-center gap-1.5 rounded-full px-2.5 hover:text-foreground"
        >
          <TextQuote size={14} className="shrink-0" />
          {t('coworkSelectedTextSnippetCount', { count: snippets.length })}
        </button>
        {(onClear || onRemove) && (
          <IconButton
            label={t('coworkSelectedTextRemove')}
            size="small"
            onClick={clear}
            className="-ml-1.5 rounded-full opacity-0 group-focus-within/excerpts:opacity-100 group-hover/excerpts:opacity-100"
          >
            <X size={12} />
          </IconButton>
        )}
      </div>
      {isOpen && (
        <ul
          className={classNames(
            FLOATING_PANEL,
            'absolute bottom-full mb-1 max-h-56 max-w-[calc(100vw-48px)] overflow-y-auto',
            align === 'left' ? 'left-0' : 'right-0',
          )}
          style={{ width: `${panelWidthOf(snippets)}ch` }}
        >
          {snippets.map(snippet => (
            <Row key={snippet.id} {...props} snippet={snippet} />
          ))}
        </ul>
      )}
    </div>
  );
}

interface RowProps extends Pick<SelectedTextSnippetBadgeProps, 'onRemove' | 'onLocate'> {
  snippet: CoworkSelectedTextSnippet;
}

function Row({ snippet, onRemove, onLocate }: RowProps) {
  const label = getSourceLabel(snippet);
  const sourceMessageId = 'sourceMessageId' in snippet ? snippet.sourceMessageId : undefined;
  return (
    <li className="group/excerpt flex items-center rounded-md hover:bg-surface-hover">
      <button
        type="button"
        title={[label, snippet.text].filter(Boolean).join('\n')}
        disabled={!onLocate || !sourceMessageId}
        onClick={() => sourceMessageId && onLocate?.(sourceMessageId)}
        className="min-w-0 flex-1 px-2 py-1.5 text-left"
      >
        {label && <span className="block truncate text-small text-text-muted">{label}</span>}
        <span className="block truncate">{snippet.text}</span>
      </button>
      {onRemove && (
        <IconButton
          label={t('coworkSelectedTextRemove')}
          size="small"
          onClick={() => onRemove(snippet.id)}
          className="opacity-0 group-focus-within/excerpt:opacity-100 group-hover/excerpt:opacity-100"
        >
          <X size={14} />
        </IconButton>
      )}
    </li>
  );
}
