/*
 * Mounts a dialog for each pending request and hides those that useRequests does not name as
 * shown. Answers run through respond to coworkService, and one that does not arrive raises a toast
 * and leaves the dialog ready for another try. When a dialog unmounts with no answer under way,
 * the text typed in it moves to the draft of its task.
 */
import { SESSION_AGNOSTIC_PERMISSION_SESSION_ID } from '@shared/cowork/constants';
import type { CoworkPendingPermission, CoworkPermissionResult } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { showErrorToast } from '@window/services/windowEvents';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { useEffect, useRef } from 'react';
import { CoworkPermissionModal } from './CoworkPermissionModal';
import { CoworkQuestionWizard } from './CoworkQuestionWizard';
import { asksSeveralQuestions } from './rules/questions';
import { useOpenNextRequest, useRequests } from './useRequests';
import { useTaskTitle } from './useTaskTitle';

const { minimizePermission, setDraftPrompt } = coworkSlice.actions;

/** Shows one request at a time. The others stay mounted and keep what was chosen in them. */
export function RequestDialogs() {
  const { pending, shown } = useRequests();
  useOpenNextRequest();
  return pending.map(permission => (
    <RequestDialog key={permission.requestId} permission={permission} hidden={permission !== shown} />
  ));
}

function RequestDialog({ permission, hidden }: { permission: CoworkPendingPermission; hidden: boolean }) {
  const { requestId, sessionId } = permission;
  // Refs, since both must be current at once: the flag has to stop a second answer before the next
  // render, and the cleanup reads the last typed text.
  const isSending = useRef(false);
  const typedAnswer = useRef('');
  const taskTitle = useTaskTitle(sessionId);

  useEffect(
    () => () => {
      // The dialog also disappears when the time for an answer is over.
      if (!isSending.current) moveToComposer(sessionId, typedAnswer.current);
    },
    [sessionId],
  );

  const respond = async (result: CoworkPermissionResult) => {
    if (isSending.current) return;
    isSending.current = true;
    // A rejected call counts as not delivered, so the flag below is reset and the user can answer
    // again.
    const hasArrived = await coworkService.respondToPermission(requestId, result).catch(() => false);
    isSending.current = false;
    if (!hasArrived) showErrorToast(t('requestNotDelivered'));
  };

  const Kind = asksSeveralQuestions(permission) ? CoworkQuestionWizard : CoworkPermissionModal;
  return (
    <Kind
      permission={permission}
      onRespond={respond}
      onMinimize={() => store.dispatch(minimizePermission(requestId))}
      hidden={hidden}
      taskTitle={taskTitle}
      typedAnswer={typedAnswer}
    />
  );
}

/** An answer that can no longer be given may still be worth a message. */
function moveToComposer(sessionId: string, text: string): void {
  if (!hasText(text) || sessionId === SESSION_AGNOSTIC_PERMISSION_SESSION_ID) return;
  const draft = store.getState().cowork.draftPrompts[sessionId];
  // The draft Hi and the answer Neither give Hi, a blank line and Neither; a draft without text
  // adds no blank line.
  store.dispatch(setDraftPrompt({ sessionId, draft: [draft, text].filter(hasText).join('\n\n') }));
}
