import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { Button } from '@window/widgets';

interface SidebarProps {
  onNewTask(): void;
  onOpenSettings(): void;
}

export function Sidebar({ onNewTask, onOpenSettings }: SidebarProps) {
  const sessions = useAppSelector(({ cowork }) => cowork.sessions);
  return (
    <nav className="flex w-[244px] shrink-0 flex-col gap-1 border-r bg-surface p-2">
      <Button onClick={onNewTask}>{t('newChat')}</Button>
      <ul className="min-h-0 flex-1 overflow-y-auto">
        {sessions.map(({ id, title }) => (
          <li key={id}>
            <Button look="quiet" onClick={() => coworkService.loadSession(id)} className="w-full">
              <span className="truncate">{title}</span>
            </Button>
          </li>
        ))}
      </ul>
      <Button look="quiet" onClick={onOpenSettings}>
        {t('openSettings')}
      </Button>
    </nav>
  );
}
