/*
 * Creates or edits a scheduled task. One form object holds all the values; the fields send partial
 * changes to it, and a second copy, the one last saved, tells whether there are unsaved edits. On
 * submit the form is checked first, then turned into the service's input and sent, and the owner
 * hears of the result through onSaved. Templates replace values in the form but save nothing. The
 * steps of a submit and the choice of a template are also reported as usage.
 */
import { errorText } from '@shared/errorText';
import { PayloadKind } from '@shared/scheduledTasks/enums';
import type { ScheduledTask } from '@shared/scheduledTasks/records';
import { t } from '@window/services/i18n';
import { toOpenClawModelRef } from '@window/services/models/model';
import { resolveOpenClawModelRef } from '@window/services/models/modelRef';
import {
  buildTaskContent,
  buildTaskInput,
  checkTaskForm,
  createScheduledTaskFormState,
  cronExprOf,
  type TaskFormErrors,
  type TaskFormField,
} from '@window/services/scheduledTasks/form';
import type { TaskFormState } from '@window/services/scheduledTasks/formState';
import { scheduledTaskService } from '@window/services/scheduledTasks/scheduledTaskService';
import {
  applyScheduledTaskTemplate,
  SCHEDULED_TASK_TEMPLATES,
  type ScheduledTaskTemplate,
} from '@window/services/scheduledTasks/templates';
import {
  getDeliveryAnalyticsParams,
  getFormScheduleAnalyticsParams,
  getModelAnalyticsParams,
  getPayloadAnalyticsParams,
  reportTaskAction,
} from '@window/services/scheduledTasks/usage';
import { useAppSelector } from '@window/state/store';
import { Button, Field, FormError, IconButton, Spinner, TextArea, TextInput } from '@window/widgets';
import { ArrowLeft, LayoutTemplate } from 'lucide-react';
import { type FormEvent, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { useFrame } from '../../frame';
import { isUsableModel, ModelSelector } from '../../models';
import { PlanFields } from './PlanFields';
import { ScheduledTaskTemplatePickerModal } from './ScheduledTaskTemplatePickerModal';

/**
 * These have the same name in the form and in the errors, and an error line of their own. A change
 * to any other field counts as one to 'schedule'.
 */
const OWN_ERRORS = ['name', 'payloadText', 'modelId'] as const satisfies TaskFormField[];

interface TaskFormProps {
  /** Absent for a new task. */
  task?: ScheduledTask;
  /**
   * Read for the first state only. A different template passed later doesn't change a form that is
   * already open.
   */
  template?: ScheduledTaskTemplate;
  /** Called with the id of a new task. */
  onSaved(id?: string): void;
  /**
   * Called after the first drawing, whenever the answer changes, and with false right after a
   * save.
   */
  onDirtyChange(isDirty: boolean): void;
  /**
   * Called at once by the back arrow, the cancel button and Escape. Asking about unsaved edits is
   * left to the owner, which knows of them from onDirtyChange.
   */
  onLeave(): void;
}

export function TaskForm({ task, template, onSaved, onDirtyChange, onLeave }: TaskFormProps) {
  const frame = useFrame();
  const { availableModels, defaultSelectedModel } = useAppSelector(({ model }) => model);
  const models = availableModels.filter(isUsableModel);
  // What isDirty compares with. A template passed as a prop is part of it, so a form opened that
  // way starts without unsaved edits. With no usable model, the model given for the start is an
  // empty reference.
  const [saved, setSaved] = useState(() =>
    createScheduledTaskFormState(task, models.length > 0 ? toOpenClawModelRef(defaultSelectedModel) : '', template),
  );
  const [form, setForm] = useState(saved);
  const [errors, setErrors] = useState<TaskFormErrors>({});
  const [saveError, setSaveError] = useState<string>();
  const [isSaving, setIsSaving] = useState(false);
  const [isChoosingTemplate, setIsChoosingTemplate] = useState(false);
  // Serves the usage reports alone; the values of the template are already in the form.
  const [usedTemplate, setUsedTemplate] = useState(template);
  // Such a task has no model field on the form, and the check has to know that.
  const isReminder = task?.payload.kind === PayloadKind.SystemEvent;
  const mode = task ? 'edit' : 'create';
  // Compares contents, not objects, so an edit that is typed and then undone counts as none.
  // Spreading changes over the form keeps the order of its keys, which the comparison relies on.
  const isDirty = JSON.stringify(form) !== JSON.stringify(saved);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the page's function is new with each drawing
  useEffect(() => onDirtyChange(isDirty), [isDirty]);

  // Builds on the form of the current drawing, so fields that change together must come in one
  // call: a second call in the same event would overwrite the first. CronFields sends cronExpr and
  // cronBuilder together for that.
  const change = (changes: Partial<TaskFormState>) => {
    setForm({ ...form, ...changes });
    // What was wrong may be right now. All else in the form is part of the plan.
    const [field] = Object.keys(changes);
    // A change of { name } clears the error 'name', while { cronExpr, cronBuilder } matches none
    // of the own fields and clears 'schedule'.
    const key = OWN_ERRORS.find(name => name === field) ?? 'schedule';
    setErrors({ ...errors, [key]: undefined });
    setSaveError(undefined);
  };
  const model = resolveOpenClawModelRef(form.modelId, models);
  // Describes the form as it is now, for each step of a submit. The extra fields come last, so
  // they win over those worked out here.
  const report = (action: string, fields = {}) => {
    // The expression is worked out again because the builder doesn't write to cronExpr.
    const plan = { ...form, cronExpr: cronExprOf(form), cronTz: form.cronTz.trim() };
    const { payload, delivery } = buildTaskContent(form, task);
    reportTaskAction(action, 'scheduled_task_form', {
      mode,
      hasTemplate: usedTemplate !== undefined,
      templateId: usedTemplate?.id,
      templateName: usedTemplate && t(usedTemplate.titleKey),
      ...getFormScheduleAnalyticsParams(plan),
      ...getPayloadAnalyticsParams(payload),
      ...(delivery && getDeliveryAnalyticsParams(delivery)),
      ...getModelAnalyticsParams(form.modelId, models),
      ...fields,
    });
  };

  // Checks, sends and reports, in that order. After a success isSaving stays true, so the same
  // form can't be sent again while the owner moves on.
  const handleSubmit = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    // The save button is only marked as disabled and still submits, as Enter does. This is what
    // stops a second request.
    if (isSaving) return;
    const isModelOffered = (reference: string) => resolveOpenClawModelRef(reference, models) !== null;
    const found = checkTaskForm(form, { isReminder, isModelOffered });
    // The new errors must be in the page before the search below, which would otherwise find the
    // marks of the drawing before.
    flushSync(() => setErrors(found));
    // In a small window, what is wrong may be out of sight.
    const wrongField = event.currentTarget.querySelector<HTMLElement>('[aria-invalid=true]');
    // An error of the plan marks no input as invalid, only its own text as an alert, so that is
    // scrolled into view instead.
    if (wrongField) wrongField.focus();
    else event.currentTarget.querySelector('[role=alert]')?.scrollIntoView({ block: 'nearest' });
    const errorFields = Object.keys(found);
    // A key counts as an error whatever its value. Wrong name and plan are reported as
    // 'name,schedule' with a count of 2.
    if (errorFields.length > 0) {
      return report('validation_failed', { errorFields: errorFields.join(), errorFieldCount: errorFields.length });
    }
    setIsSaving(true);
    setSaveError(undefined);
    const input = buildTaskInput(form, task);
    const { kind: scheduleKind } = input.schedule;
    report(`${mode}_submit`, { scheduleKind });
    try {
      // An update passes no id on, so onSaved gets one only for a new task.
      const id = task
        ? await scheduledTaskService.updateTaskById(task.id, input).then(() => undefined)
        : await scheduledTaskService.createTask(input);
      report(`${mode}_success`, { scheduleKind, result: 'success' });
      setSaved(form);
      // The effect on isDirty would run only after the next drawing. The owner has to know before
      // onSaved that nothing is unsaved.
      onDirtyChange(false);
      onSaved(id);
    } catch (error) {
      // A TypeError is reported by that name. A plain Error, or something thrown that is no Error,
      // becomes 'create_failed' or 'edit_failed'.
      const errorCode = error instanceof Error && error.name !== 'Error' ? error.name : `${mode}_failed`;
      report(`${mode}_failed`, { result: 'failed', errorCode });
      setSaveError(errorText(error));
      // Only a failure opens the form for another try, with all that was typed still in it.
      setIsSaving(false);
    }
  };
  // Changes the form but not the saved copy, so values that the template alters count as unsaved
  // edits. Weekdays [1, 5] are reported as '1,5' with a count of 2, and a template without any
  // gives '' and 0.
  const handleApplyTemplate = (chosen: ScheduledTaskTemplate) => {
    const { planType, hour, minute, weekdays = [], monthDay } = chosen.schedule;
    const days = { weekdayCount: weekdays.length, weekdays: weekdays.join(), monthDay };
    const fields = { mode, templateId: chosen.id, templateName: t(chosen.titleKey), planType, hour, minute, ...days };
    reportTaskAction('template_selected', 'scheduled_task_form', fields);
    setUsedTemplate(chosen);
    setForm(applyScheduledTaskTemplate(form, chosen));
    setErrors({});
    setSaveError(undefined);
    setIsChoosingTemplate(false);
  };
  // Keeps the chosen model and drops the rest. The task itself stays, so when one is being edited,
  // saving still updates that one.
  const startBlank = () => {
    setUsedTemplate(undefined);
    setForm(createScheduledTaskFormState(undefined, form.modelId));
    setErrors({});
    setIsChoosingTemplate(false);
  };

  return (
    <form
      noValidate
      onSubmit={handleSubmit}
      onKeyDown={event => {
        // An open list or dialog has already taken the key.
        if (event.key !== 'Escape' || event.defaultPrevented || isChoosingTemplate) return;
        // Marks the key as taken, the same sign that is looked for above.
        event.preventDefault();
        onLeave();
      }}
      className="mx-auto flex w-full max-w-2xl flex-col gap-4"
    >
      <header className="flex items-center gap-2">
        <IconButton label={t('back')} onClick={onLeave}>
          <ArrowLeft size={16} />
        </IconButton>
        <h2 className="flex-1 text-title font-semibold">
          {t(task ? 'scheduledTasksFormEditTitle' : 'scheduledTasksFormCreateTitle')}
        </h2>
        <Button icon={<LayoutTemplate size={15} />} onClick={() => setIsChoosingTemplate(true)}>
          {t('scheduledTasksTemplateUse')}
        </Button>
      </header>
      <Field label={t('scheduledTasksFormName')} error={errors.name}>
        <TextInput
          autoFocus
          value={form.name}
          aria-invalid={!!errors.name}
          onChange={event => change({ name: event.target.value })}
        />
      </Field>
      <Field label={t('scheduledTasksFormPrompt')} hint={t('scheduledTasksFormPromptHint')} error={errors.payloadText}>
        <TextArea
          rows={6}
          value={form.payloadText}
          aria-invalid={!!errors.payloadText}
          onChange={event => change({ payloadText: event.target.value })}
        />
      </Field>
      <PlanFields form={form} schedule={task?.schedule} error={errors.schedule} onChange={change} />
      {!isReminder && (
        <Field label={t('scheduledTasksFormModel')} error={errors.modelId}>
          <ModelSelector
            value={model}
            onChange={chosen => change({ modelId: toOpenClawModelRef(chosen) })}
            onSetUpModel={() => frame.showSettings({ initialTab: 'model' })}
            className="w-72 max-w-full border bg-surface [&>:last-child]:ml-auto"
          />
        </Field>
      )}
      <FormError text={saveError} />
      <footer className="flex justify-end gap-2 border-t pt-4">
        <Button onClick={onLeave}>{t('cancel')}</Button>
        {/* Never disabled: the focus would be lost with it. */}
        <Button type="submit" look="primary" aria-disabled={isSaving} icon={isSaving && <Spinner />}>
          {t('save')}
        </Button>
      </footer>
      {isChoosingTemplate && (
        <ScheduledTaskTemplatePickerModal
          templates={SCHEDULED_TASK_TEMPLATES}
          onClose={() => setIsChoosingTemplate(false)}
          onNew={startBlank}
          onSelect={handleApplyTemplate}
        />
      )}
    </form>
  );
}
