import type { CoworkPendingPermission, CoworkPermissionResult } from '@shared/cowork/records';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { showErrorToast } from '@window/services/windowEvents';
import { useAppSelector } from '@window/state/store';
import { useRef } from 'react';
import { CoworkPermissionModal } from './CoworkPermissionModal';
import { CoworkQuestionWizard } from './CoworkQuestionWizard';
import { asksSeveralQuestions } from './rules/questions';
import { useRequests } from './useRequests';

/** Shows one request at a time. Minimised ones stay mounted and keep what was chosen in them. */
export function RequestDialogs() {
  const { shown, minimized, minimize } = useRequests();
  return [...minimized, ...(shown ? [shown] : [])].map(permission => (
    <RequestDialog
      key={permission.requestId}
      permission={permission}
      hidden={permission !== shown}
      onMinimize={() => minimize(permission.requestId)}
    />
  ));
}

interface RequestProps {
  permission: CoworkPendingPermission;
  hidden: boolean;
  onMinimize(): void;
}

function RequestDialog({ permission, hidden, onMinimize }: RequestProps) {
  const { requestId, sessionId } = permission;
  const isSending = useRef(false);
  const taskTitle = useAppSelector(({ cowork }) =>
    cowork.currentSessionId === sessionId ? undefined : cowork.sessions.find(({ id }) => id === sessionId)?.title,
  );

  const respond = async (result: CoworkPermissionResult) => {
    if (isSending.current) return;
    isSending.current = true;
    const hasArrived = await coworkService.respondToPermission(requestId, result).catch(() => false);
    isSending.current = false;
    if (!hasArrived) showErrorToast(t('requestNotDelivered'));
  };

  const Kind = asksSeveralQuestions(permission) ? CoworkQuestionWizard : CoworkPermissionModal;
  return (
    <Kind permission={permission} onRespond={respond} onMinimize={onMinimize} hidden={hidden} taskTitle={taskTitle} />
  );
}
