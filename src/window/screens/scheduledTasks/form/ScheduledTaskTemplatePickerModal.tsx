/*
 * Offers task templates in a dialog, with a button to start without one. It only reports the
 * choice: neither onSelect nor onNew closes the dialog by itself, so the owner has to stop drawing
 * it, as TaskForm does in its handlers.
 */
import { t } from '@window/services/i18n';
import type { ScheduledTaskTemplate } from '@window/services/scheduledTasks/templates';
import { Button, Dialog } from '@window/widgets';
import { TemplateCard } from '../TemplateGallery';

interface ScheduledTaskTemplatePickerModalProps {
  /**
   * May be empty. Then a note stands above the empty list, and onNew still works.
   */
  templates: readonly ScheduledTaskTemplate[];
  onClose(): void;
  onNew(): void;
  onSelect(template: ScheduledTaskTemplate): void;
}

export function ScheduledTaskTemplatePickerModal(props: ScheduledTaskTemplatePickerModalProps) {
  const { templates, onClose, onNew, onSelect } = props;
  return (
    <Dialog
      title={t('scheduledTasksTemplateTitle')}
      onClose={onClose}
      className="w-[44rem]"
      actions={<Button onClick={onNew}>{t('scheduledTasksTemplateNew')}</Button>}
    >
      <p className="truncate pb-3 text-text-secondary">{t('scheduledTasksTemplateSubtitle')}</p>
      {templates.length === 0 && (
        <p className="py-10 text-center text-text-muted">{t('scheduledTasksTemplateEmpty')}</p>
      )}
      <ul className="grid gap-3 sm:grid-cols-2">
        {templates.map(template => (
          <li key={template.id} className="flex">
            <TemplateCard template={template} lines="line-clamp-3" onClick={() => onSelect(template)} />
          </li>
        ))}
      </ul>
    </Dialog>
  );
}
