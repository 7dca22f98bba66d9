/*
 * Lets the user change the text of a goal in a dialog, saved by the button or by Ctrl or Cmd with
 * Enter. Both go through `save`, which closes the dialog only if `onSave` reports success, so the
 * typed text survives a failure.
 */
import { t } from '@window/services/i18n';
import { Button, Dialog, TextArea } from '@window/widgets';
import { type KeyboardEvent, useState } from 'react';

interface GoalEditDialogProps {
  objective: string;
  /** Returns whether the objective was saved. */
  onSave(objective: string): Promise<boolean>;
  onClose(): void;
}

export function GoalEditDialog({ objective, onSave, onClose }: GoalEditDialogProps) {
  const [text, setText] = useState(objective);
  const [isSaving, setIsSaving] = useState(false);
  // Compares trimmed texts: for the objective "Count", neither " Count " nor a blank text can be
  // saved.
  const canSave = !isSaving && text.trim() !== '' && text.trim() !== objective.trim();
  const save = async () => {
    // The shortcut doesn't pass the disabled button, so the check is repeated here.
    if (!canSave) return;
    setIsSaving(true);
    // A rejected save counts as not saved.
    const isSaved = await onSave(text.trim()).catch(() => false);
    setIsSaving(false);
    if (isSaved) onClose();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // A plain Enter stays a line break.
    if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return;
    event.preventDefault();
    void save();
  };
  return (
    <Dialog
      title={t('coworkGoalEdit')}
      onClose={onClose}
      keepsOpen
      actions={
        <>
          <Button onClick={onClose}>{t('cancel')}</Button>
          <Button look="primary" disabled={!canSave} onClick={save}>
            {t('save')}
          </Button>
        </>
      }
    >
      <TextArea
        data-autofocus="true"
        aria-label={t('coworkGoal')}
        value={text}
        onChange={event => setText(event.target.value)}
        onKeyDown={onKeyDown}
        onFocus={({ target }) => target.setSelectionRange(text.length, text.length)}
        className="min-h-28"
      />
    </Dialog>
  );
}
