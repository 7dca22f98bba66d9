/*
 * Lets the user edit the memory file as one text. The text read at opening is kept beside the
 * edited one, and before writing the file is read again and compared with it, so that lines added
 * meanwhile survive and other changes are not overwritten unnoticed. The same `store` serves the
 * button here and the pending change registered with the settings dialog; it throws on refusal and
 * closes the editor on success.
 */
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { Button, TextArea } from '@window/widgets';
import { useEffect, useState } from 'react';
import { usePendingChange, useSettingsDialog } from '../page';
import { describeMemoryFailure } from './failure';

/** The whole memory file as text. */
export function MemoryText({ onClose }: { onClose(): void }) {
  const { fail, clearBanners } = useSettingsDialog();
  // What the file held when last compared. Undefined means it has not been read yet, which keeps
  // the field and the save button disabled.
  const [stored, setStored] = useState<string>();
  const [text, setText] = useState('');
  const [isSaving, setIsSaving] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each opening
  useEffect(() => {
    coworkService.readMemoryFileRaw().then(
      content => {
        setStored(content ?? '');
        setText(content ?? '');
      },
      error => {
        // Without the present text, editing could replace notes the user has never seen, so the
        // editor closes again.
        fail(describeMemoryFailure('coworkMemoryLoadFailed', error));
        onClose();
      },
    );
  }, []);

  const store = async () => {
    // An agent may have written into the file while the user was editing.
    const present = (await coworkService.readMemoryFileRaw()) ?? '';
    // If "Drinks tea" was opened and the file now has "Lives in Wuhan" on a second line, this is
    // "Lives in Wuhan". An unchanged file gives an empty string, any other change undefined.
    const added = addedTo(stored ?? '', present);
    if (added === undefined) {
      setStored(present); // saving once more replaces it
      throw new Error(t('coworkMemoryChangedMeanwhile'));
    }
    // Trailing blanks are cut before joining, so exactly one line break separates the edited text
    // from the addition.
    const { success, error } = await coworkService.writeMemoryFileRaw(added ? `${text.trimEnd()}\n${added}` : text);
    if (!success) throw new Error(error);
    onClose();
  };
  usePendingChange(stored !== undefined && text !== stored, store);

  const save = async () => {
    // While saving, the button is marked by `aria-disabled` alone and can still be clicked, so a
    // second save is stopped here.
    if (isSaving) return;
    clearBanners();
    setIsSaving(true);
    await store().catch(error => {
      fail(describeMemoryFailure('coworkMemoryRawSaveFailed', error));
      setIsSaving(false);
    });
  };

  return (
    <section aria-label={t('coworkMemoryEditText')} className="flex flex-col gap-2">
      <TextArea
        autoFocus
        data-autofocus
        disabled={stored === undefined}
        aria-label={t('coworkMemoryEditText')}
        value={text}
        onChange={event => setText(event.target.value)}
        className="h-80 font-mono text-code!"
      />
      <div className="flex justify-end gap-2">
        <Button onClick={onClose}>{t('cancel')}</Button>
        <Button disabled={stored === undefined} aria-disabled={isSaving} onClick={save}>
          {t('coworkMemorySaveText')}
        </Button>
      </div>
    </section>
  );
}

/** Returns what was added at the end, or undefined if anything else has changed. */
const addedTo = (before: string, after: string) =>
  after.startsWith(before) ? after.slice(before.length).replace(/^\n/, '') : undefined;
