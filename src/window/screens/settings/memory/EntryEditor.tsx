import { t } from '@window/services/i18n';
import { Button, TextArea } from '@window/widgets';
import { useState } from 'react';
import { usePendingChange, useSettingsDialog } from '../page';
import { describeMemoryFailure } from './failure';

interface EntryEditorProps {
  label: string;
  saveLabel: string;
  /** The note as it is stored. */
  text?: string;
  /** Throws the reason if the text could not be stored. It then stays in the field. */
  onSave(text: string): Promise<void>;
  onCancel?(): void;
}

/** A note to be written or changed. One that was not stored yet is also stored with the settings. */
export function EntryEditor({ label, saveLabel, text = '', onSave, onCancel }: EntryEditorProps) {
  const { fail, clearBanners } = useSettingsDialog();
  const [draft, setDraft] = useState(text);
  const [isSaving, setIsSaving] = useState(false);
  const trimmed = draft.trim();

  const store = async () => {
    await onSave(trimmed);
    setDraft('');
  };
  usePendingChange(trimmed !== '' && trimmed !== text.trim(), store);

  const save = async () => {
    if (!trimmed || isSaving) return;
    clearBanners();
    setIsSaving(true);
    await store().catch(error => fail(describeMemoryFailure('coworkMemoryCrudSaveFailed', error)));
    setIsSaving(false);
  };

  return (
    <div className="flex items-end gap-2">
      <TextArea
        data-autofocus={!!onCancel}
        // The user has just asked to change this note.
        autoFocus={!!onCancel}
        onFocus={({ target }) => target.setSelectionRange(target.value.length, target.value.length)}
        rows={1}
        aria-label={label}
        placeholder={label}
        value={draft}
        onChange={event => setDraft(event.target.value)}
        onKeyDown={event => {
          if (event.nativeEvent.isComposing) return;
          if (event.key === 'Enter' && !event.shiftKey) {
            event.preventDefault();
            void save();
          }
        }}
        // Captured, because the settings would close before the event comes back up.
        onKeyDownCapture={event => {
          if (event.key !== 'Escape' || event.nativeEvent.isComposing || !onCancel) return;
          event.preventDefault();
          onCancel();
        }}
        className="field-sizing-content max-h-60 min-h-8! resize-none! py-1!"
      />
      {onCancel && <Button onClick={onCancel}>{t('cancel')}</Button>}
      <Button disabled={!trimmed} aria-disabled={isSaving} onClick={save}>
        {saveLabel}
      </Button>
    </div>
  );
}
