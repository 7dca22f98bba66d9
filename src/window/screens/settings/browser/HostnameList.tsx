/*
 * Shows a titled list of hostnames with a button to add one and a button on each row to remove it.
 * It keeps no state: both buttons only call back, and the list changes when the parent passes a
 * new one.
 */
import { t } from '@window/services/i18n';
import { Button, IconButton } from '@window/widgets';
import { Plus, Trash2 } from 'lucide-react';

interface HostnameListProps {
  title: string;
  description: string;
  /**
   * Each hostname is also the React key of its row, so it must occur once.
   */
  hostnames: readonly string[];
  /**
   * Carries no hostname, because the parent asks for it in a dialog of its own.
   */
  onAdd(): void;
  onRemove(hostname: string): void;
}

export function HostnameList({ title, description, hostnames, onAdd, onRemove }: HostnameListProps) {
  return (
    <section>
      <div className="mb-2 flex items-center justify-between gap-6">
        <div className="min-w-0">
          <h3 className="font-medium">{title}</h3>
          <p className="text-small text-text-muted">{description}</p>
        </div>
        <Button icon={<Plus size={14} />} onClick={onAdd}>
          {t('add')}
        </Button>
      </div>
      <ul className="divide-y rounded-lg border">
        {hostnames.map(hostname => (
          <li key={hostname} className="flex items-center gap-2 py-1 pr-1 pl-3">
            <span className="min-w-0 flex-1 truncate" title={hostname}>
              {hostname}
            </span>
            <IconButton label={t('delete')} size="small" onClick={() => onRemove(hostname)}>
              <Trash2 size={14} />
            </IconButton>
          </li>
        ))}
        {hostnames.length === 0 && <li className="px-3 py-2 text-text-muted">{t('browserHostnameListEmpty')}</li>}
      </ul>
    </section>
  );
}
