import { t } from '@window/services/i18n';
import { MessageCircleQuestionMark, Pin } from 'lucide-react';
import { LoadingIcon } from './LoadingIcon';
import { AgentSidebarIndicator, type AgentSidebarTaskNode } from './state/taskNode';

/** What a task needs the user to know, else whether it is pinned. */
export function TaskIndicator({ task: { indicator, pinned } }: { task: AgentSidebarTaskNode }) {
  switch (indicator) {
    case AgentSidebarIndicator.PendingPermission:
      return <MessageCircleQuestionMark size={14} role="img" aria-label={t('taskWaits')} className="text-warning" />;
    case AgentSidebarIndicator.Running:
      return (
        <span role="img" aria-label={t('taskRunning')} className="text-primary">
          <LoadingIcon className="size-4 animate-spin" />
        </span>
      );
    case AgentSidebarIndicator.CompletedUnread:
      return <span role="img" aria-label={t('taskNews')} className="size-2 rounded-full bg-primary" />;
    default:
      return pinned && <Pin size={12} role="img" aria-label={t('taskPinned')} className="text-text-muted" />;
  }
}
