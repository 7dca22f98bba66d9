/*
 * Shows one model as a form in a dialog, for adding as well as for editing. The whole form is a
 * single value in local state: each field builds a complete next form and hands it to one function
 * that stores it and drops the last error. Submitting passes that value to the caller's save
 * function, and the dialog closes itself only if no error text comes back. An undefined edited id
 * makes the title say that a model is added.
 */
import { t } from '@window/services/i18n';
import { Button, Dialog, Field, FormError, SettingRow, Switch, TextArea, TextInput } from '@window/widgets';
import { useId, useState } from 'react';
import { ContextWindowField } from './ContextWindowField';
import { type ModelForm, typeModelId } from './rules/modelForm';

interface ModelEditorDialogProps {
  initialForm: ModelForm;
  /** Returns an error text if the form is not valid. */
  onSave(form: ModelForm): string | undefined;
  /**
   * Called on cancel and after a successful save alike, so it must not undo anything that was
   * saved.
   */
  onClose(): void;
}

export function ModelEditorDialog({ initialForm, onSave, onClose }: ModelEditorDialogProps) {
  // The submit button stands in the dialog's actions, outside the form element. This id ties the
  // two together.
  const formId = useId();
  // The prop is read on mount only. To show another model, the caller has to unmount the dialog
  // and mount it anew.
  const [form, setForm] = useState(initialForm);
  const [error, setError] = useState<string>();
  // The error belongs to the form as it was last submitted, so any edit makes it out of date.
  const edit = (next: ModelForm) => {
    setForm(next);
    setError(undefined);
  };

  return (
    <Dialog
      title={t(form.editedId === undefined ? 'addModel' : 'editModel')}
      onClose={onClose}
      keepsOpen
      actions={
        <>
          <Button onClick={onClose}>{t('cancel')}</Button>
          <Button look="primary" type="submit" form={formId}>
            {t('done')}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        className="flex flex-col gap-4 pt-1"
        onSubmit={event => {
          // Without this the browser would submit the form itself and load a new page.
          event.preventDefault();
          const failure = onSave(form);
          // A successful save returns undefined, which also clears the error of an earlier try.
          setError(failure);
          if (!failure) onClose();
        }}
      >
        <Field label={t('modelId')} hint={t('modelIdHint')}>
          <TextInput data-autofocus value={form.id} onChange={event => edit(typeModelId(form, event.target.value))} />
        </Field>
        <Field label={t('modelName')}>
          <TextInput value={form.name} onChange={event => edit({ ...form, name: event.target.value })} />
        </Field>
        <ContextWindowField value={form.contextWindow} onChange={contextWindow => edit({ ...form, contextWindow })} />
        <div>
          <SettingRow label={t('supportsImage')}>
            <Switch
              label={t('supportsImage')}
              checked={form.supportsImage}
              onChange={supportsImage => edit({ ...form, supportsImage })}
            />
          </SettingRow>
          <SettingRow label={t('supportsThinking')}>
            <Switch
              label={t('supportsThinking')}
              checked={form.supportsThinking}
              onChange={supportsThinking => edit({ ...form, supportsThinking })}
            />
          </SettingRow>
        </div>
        <Field label={t('customParams')}>
          <TextArea
            rows={3}
            spellCheck={false}
            value={form.customParams}
            placeholder="{}"
            className="font-mono text-code"
            onChange={event => edit({ ...form, customParams: event.target.value })}
          />
        </Field>
        <FormError text={error} />
      </form>
    </Dialog>
  );
}
