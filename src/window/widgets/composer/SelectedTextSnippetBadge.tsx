/*
 * Draws a counting pill for the excerpts attached to a message and a list in which single excerpts
 * can be located or removed. Only the open state lives here. The excerpts belong to the caller, so
 * removals go out through the callbacks and the list shrinks when new `snippets` come in.
 * `UnfoldingBadge` draws the pill and the panel, and a press outside both of them closes the list.
 */
import type { CoworkSelectedTextSnippet } from '@shared/cowork/records';
import { t } from '@window/services/i18n';
import { TextQuote, X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { IconButton } from '../controls/IconButton';
import { getSourceLabel, panelWidthOf } from './selectedTextLook';
import { UnfoldingBadge } from './UnfoldingBadge';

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
      // The ref sits on the element around pill and panel, so a press on a row counts as inside.
      // Once the last excerpt is gone the ref is null, and the next press anywhere sets the state
      // back to closed.
      if (!badge.current?.contains(target as Node)) setIsOpen(false);
    };
    document.addEventListener('pointerdown', onPointerDown);
    return () => document.removeEventListener('pointerdown', onPointerDown);
  }, [isOpen]);
  // Has to stay below the hooks: React needs the same hooks on each render, also when `snippets`
  // goes from empty to filled.
  if (snippets.length === 0) return null;

  const clear = () => {
    setIsOpen(false);
    // `onClear` takes precedence. Without it each excerpt is removed singly, so three excerpts
    // give three calls of `onRemove`.
    if (onClear) onClear();
    else for (const { id } of snippets) onRemove?.(id);
  };
  return (
    <UnfoldingBadge
      ref={badge}
      icon={<TextQuote size={14} className="shrink-0" />}
      label={t('coworkSelectedTextSnippetCount', { count: snippets.length })}
      isOpen={isOpen}
      onOpenChange={setIsOpen}
      clearLabel={t('coworkSelectedTextRemove')}
      onClear={onClear || onRemove ? clear : undefined}
      clearClassName="opacity-0 group-focus-within/badge:opacity-100 group-hover/badge:opacity-100"
      align={align}
      panelWidth={`min(${panelWidthOf(snippets)}ch, 100vw - 48px)`}
    >
      <ul className="max-h-56 overflow-y-auto">
        {snippets.map(snippet => (
          <Row key={snippet.id} {...props} snippet={snippet} />
        ))}
      </ul>
    </UnfoldingBadge>
  );
}

interface RowProps extends Pick<SelectedTextSnippetBadgeProps, 'onRemove' | 'onLocate'> {
  snippet: CoworkSelectedTextSnippet;
}

function Row({ snippet, onRemove, onLocate }: RowProps) {
  const label = getSourceLabel(snippet);
  // Not every kind of snippet has this field, hence the `in` check. Without an id the row's text
  // button is disabled.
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
