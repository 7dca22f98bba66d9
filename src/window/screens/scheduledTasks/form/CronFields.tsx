/*
 * Draws the cron part of a task's plan, either as five separate fields or as one line of text. It
 * keeps no state of its own: an edit goes out through onChange as a partial change, and the
 * changed form comes back as a prop. The expression is worked out anew at each drawing and feeds
 * both the preview and the switch between the two modes.
 */
import { t } from '@window/services/i18n';
import { cronExprOf, exprToCronBuilder, previewCron } from '@window/services/scheduledTasks/form';
import type { CronBuilder, TaskFormState } from '@window/services/scheduledTasks/formState';
import type { TextKey } from '@window/texts';
import { Button, Field, SegmentedChoice, TextInput } from '@window/widgets';
import { useId } from 'react';

/**
 * The expression is also the key of its button, so two picks can't share one. They read as usual
 * in cron: '0 9 * * 1-5' is minute 0 of hour 9, Monday to Friday.
 */
const CRON_QUICK_PICKS = [
  { label: 'scheduledTasksFormCronQuickEveryDay', expr: '0 9 * * *' },
  { label: 'scheduledTasksFormCronQuickWeekday', expr: '0 9 * * 1-5' },
  { label: 'scheduledTasksFormCronQuickEveryHour', expr: '0 * * * *' },
  { label: 'scheduledTasksFormCronQuickEvery15min', expr: '*/15 * * * *' },
] as const satisfies { label: TextKey; expr: string }[];

/**
 * In the order of the parts of a cron expression. The grid that shows them has five columns, one
 * for each.
 */
const BUILDER_FIELDS = [
  { field: 'minute', label: 'scheduledTasksFormCronMinute' },
  { field: 'hour', label: 'scheduledTasksFormCronHour' },
  { field: 'dom', label: 'scheduledTasksFormCronDom' },
  { field: 'month', label: 'scheduledTasksFormCronMonth' },
  { field: 'dow', label: 'scheduledTasksFormCronDow' },
] as const satisfies { field: keyof CronBuilder; label: TextKey }[];

interface CronFieldsProps {
  form: TaskFormState;
  onChange(changes: Partial<TaskFormState>): void;
}

/**
 * A switch of mode also writes the current expression to cronExpr, so the text field opens with
 * what the builder held. Text that gives no builder, such as one half typed, leaves the old
 * builder values in place.
 */
export function CronFields({ form, onChange }: CronFieldsProps) {
  const { cronMode, cronBuilder, cronTz } = form;
  // Ties the time zone input to its datalist by an id that no other copy of this component has.
  const zones = useId();
  // Typing in the builder changes cronBuilder alone, so form.cronExpr may lag behind and isn't
  // read directly here.
  const expr = cronExprOf(form);
  const preview = previewCron(expr);
  // Both forms show the same expression, as far as it has five fields.
  const use = (text: string) => onChange({ cronExpr: text, cronBuilder: exprToCronBuilder(text) ?? cronBuilder });
  return (
    <div className="flex flex-col gap-3 rounded-lg border p-3.5">
      <div className="flex flex-wrap items-center gap-1.5">
        {CRON_QUICK_PICKS.map(pick => (
          <Button key={pick.expr} size="small" onClick={() => use(pick.expr)}>
            {t(pick.label)}
          </Button>
        ))}
      </div>
      <div>
        <SegmentedChoice
          label={t('scheduledTasksFormPlanCron')}
          value={cronMode}
          options={[
            { value: 'builder', label: t('scheduledTasksFormCronBuilder') },
            { value: 'expression', label: t('scheduledTasksFormCronExpression') },
          ]}
          onChange={mode => onChange({ cronMode: mode, cronExpr: expr })}
        />
      </div>
      {cronMode === 'builder' ? (
        <div className="grid grid-cols-5 gap-2">
          {BUILDER_FIELDS.map(({ field, label }) => (
            <Field key={field} label={t(label)}>
              <TextInput
                value={cronBuilder[field]}
                onChange={({ target }) => onChange({ cronBuilder: { ...cronBuilder, [field]: target.value } })}
              />
            </Field>
          ))}
        </div>
      ) : (
        <TextInput
          aria-label={t('scheduledTasksFormPlanCron')}
          placeholder="0 9 * * 1-5"
          value={form.cronExpr}
          onChange={({ target }) => use(target.value)}
        />
      )}
      <p role="status" className="text-small text-text-muted">
        {preview?.ok ? preview.label : t('scheduledTasksFormCronInputHint')}
      </p>
      <Field label={t('scheduledTasksFormTimeZone')}>
        <TextInput
          list={zones}
          value={cronTz}
          placeholder={t('scheduledTasksFormTimeZoneOwn')}
          onChange={({ target }) => onChange({ cronTz: target.value })}
        />
      </Field>
      <datalist id={zones}>
        {Intl.supportedValuesOf('timeZone').map(zone => (
          <option key={zone} value={zone} />
        ))}
      </datalist>
    </div>
  );
}
