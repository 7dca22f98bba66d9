/*
 * Shows one memory note as a list item that swaps between reading and editing. While reading, a
 * long note is clamped to three lines until the user expands it. Editing hands the text to
 * `EntryEditor`, and saving or deleting goes back to the parent through the callbacks, so the row
 * keeps nothing but its two display flags.
 */
import type { CoworkMemoryEntry } from '@shared/cowork/records';
import { t } from '@window/services/i18n';
import { classNames, EditIcon, IconButton, ignoringDoubleClick } from '@window/widgets';
import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import { EntryEditor } from './EntryEditor';

/**
 * Must match the `line-clamp-3` class below, or the expand button would appear for notes that are
 * not cut.
 */
const SHORT_LINES = 3;
const SHORT_LENGTH = 240;

/**
 * Either limit is enough: 241 characters on one line are long, and so are four one-letter lines,
 * while exactly 240 characters or three lines are not.
 */
export const isLongEntry = (text: string) => text.length > SHORT_LENGTH || text.split('\n').length > SHORT_LINES;

interface EntryRowProps {
  entry: CoworkMemoryEntry;
  isBusy: boolean;
  /**
   * Has to reject when the change is refused, as that is what keeps the editor open.
   */
  onSave(text: string): Promise<void>;
  onDelete(): void;
}

export function EntryRow({ entry: { text }, isBusy, onSave, onDelete }: EntryRowProps) {
  const [isEditing, setIsEditing] = useState(false);
  const [isExpanded, setIsExpanded] = useState(false);
  if (isEditing) {
    return (
      <li className="p-2">
        <EntryEditor
          label={t('edit')}
          saveLabel={t('save')}
          text={text}
          onSave={async changed => {
            // A rejection skips the next line, so the editor stays open with what was typed.
            await onSave(changed);
            setIsEditing(false); // the same text keeps its row
          }}
          onCancel={() => setIsEditing(false)}
        />
      </li>
    );
  }
  return (
    <li className="group flex items-start gap-2 py-2 pr-1.5 pl-3">
      <div className="min-w-0 flex-1">
        <p
          className={classNames(
            'whitespace-pre-line wrap-anywhere',
            isLongEntry(text) && !isExpanded && 'line-clamp-3',
          )}
        >
          {text}
        </p>
        {isLongEntry(text) && (
          <button
            type="button"
            aria-expanded={isExpanded}
            onClick={() => setIsExpanded(!isExpanded)}
            className="text-small text-primary"
          >
            {t(isExpanded ? 'coworkMemoryCollapse' : 'coworkMemoryExpand')}
          </button>
        )}
      </div>
      <span className="-my-0.5 flex opacity-0 group-focus-within:opacity-100 group-hover:opacity-100">
        <IconButton label={t('edit')} size="small" onClick={() => setIsEditing(true)}>
          <EditIcon className="size-4" />
        </IconButton>
        <IconButton label={t('delete')} size="small" disabled={isBusy} onClick={ignoringDoubleClick(onDelete)}>
          <Trash2 size={15} />
        </IconButton>
      </span>
    </li>
  );
}
