/*
 * Turns a task's indicator into one small labelled icon or dot. The indicator is already a single
 * value, so the order of the cases carries no priority; deriveAgentSidebarIndicator settles that.
 */
import { t } from '@window/services/i18n';
import { MessageCircleQuestionMark, Pin } from 'lucide-react';
import { AgentSidebarIndicator, type AgentSidebarTaskNode } from './state/taskNode';

/** What a task needs the user to know, else whether it is pinned. */
export function TaskIndicator({ task: { indicator, pinned } }: { task: AgentSidebarTaskNode }) {
  switch (indicator) {
    case AgentSidebarIndicator.PendingPermission:
      return <MessageCircleQuestionMark size={14} role="img" aria-label={t('taskWaits')} className="text-warning" />;
    case AgentSidebarIndicator.Running:
      return (
        <span role="img" aria-label={t('taskRunning')} className="text-primary">
          <RunningIcon className="size-4 animate-spin" />
        </span>
      );
    case AgentSidebarIndicator.CompletedUnread:
      return <span role="img" aria-label={t('taskNews')} className="size-2 rounded-full bg-primary" />;
    case AgentSidebarIndicator.FailedUnread:
      return <span role="img" aria-label={t('taskFailed')} className="size-2 rounded-full bg-danger" />;
    // None ends up here, so the pin shows only when there is nothing more pressing. An unpinned
    // task gives false, which React renders as nothing.
    default:
      return pinned && <Pin size={12} role="img" aria-label={t('taskPinned')} className="text-text-muted" />;
  }
}

/**
 * Hidden from screen readers, so whoever uses it has to supply a label, as the span above does.
 * The path is a quarter of the faint circle, which makes the spinning visible.
 */
export function RunningIcon({ className }: { className?: string }) {
  return (
    <svg
      viewBox="0 0 16 16"
      fill="none"
      stroke="currentColor"
      strokeWidth="1.35"
      aria-hidden="true"
      className={className}
    >
      <circle cx="8" cy="8" r="5.25" strokeOpacity="0.22" />
      <path d="M13.25 8A5.25 5.25 0 0 1 8 13.25" strokeLinecap="round" />
    </svg>
  );
}
