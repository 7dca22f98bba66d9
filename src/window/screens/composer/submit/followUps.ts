import { nanoid } from '@reduxjs/toolkit';
import { CoworkSteerStatus } from '@shared/cowork/enums';
import { coworkService } from '@window/services/cowork';
import { isInlineAttachment } from '@window/services/cowork/payload';
import { t } from '@window/services/i18n';
import { clearSelection, promptForSelection, selectionForTurn } from '@window/services/kits';
import { showToast } from '@window/services/windowEvents';
import {
  COWORK_STEER_QUEUE_LIMIT,
  CoworkCollaborationMode,
  type CoworkDraftAttachment,
  type CoworkPendingSteer,
  coworkSlice,
} from '@window/state/cowork';
import { store } from '@window/state/store';
import { EMPTY_CONTENT, readDraft, replaceContent } from '../draft/draft';
import { PLAN_MODE_PROMPT } from './planModePrompt';

const { addPendingSteer, setSteerDraft } = coworkSlice.actions;

/** Lets the draft wait for the end of the running turn. Returns false if the queue is full. */
export function queueFollowUp(
  sessionId: string,
  turn: Pick<CoworkPendingSteer, 'modelSupportsImage' | 'codingOptimized'>,
): boolean {
  if (isQueueFull(sessionId)) return false;
  const { text, attachments, snippets, annotations, mode } = readDraft(sessionId);
  const isPlanning = mode === CoworkCollaborationMode.Plan;
  const now = Date.now();
  store.dispatch(
    addPendingSteer({
      id: nanoid(),
      sessionId,
      text,
      status: CoworkSteerStatus.Pending,
      createdAt: now,
      updatedAt: now,
      ...(attachments.length > 0 && { attachments: attachments.map(withoutFileData) }),
      ...(snippets.length > 0 && { selectedTextSnippets: snippets }),
      ...(annotations.length > 0 && { browserAnnotations: annotations }),
      ...selectionForTurn(sessionId, isPlanning),
      skillPrompt: isPlanning ? PLAN_MODE_PROMPT : promptForSelection(sessionId),
      ...turn,
    }),
  );
  replaceContent(sessionId, EMPTY_CONTENT);
  clearSelection(sessionId);
  return true;
}

/** Adds the steering text to the running turn. If the turn refuses it, it stays in the queue for the user. */
export async function steerRunningTurn(sessionId: string): Promise<void> {
  const text = store.getState().cowork.steerDrafts[sessionId] ?? '';
  if (!text.trim() || isQueueFull(sessionId)) return;
  store.dispatch(setSteerDraft({ sessionId, draft: '' }));
  const wasTaken = await coworkService.submitSteer({ sessionId, clientSteerId: nanoid(), text });
  if (wasTaken) showToast(t('composerSteerTaken'));
}

function isQueueFull(sessionId: string): boolean {
  const queue = store.getState().cowork.pendingSteers[sessionId] ?? [];
  if (queue.length < COWORK_STEER_QUEUE_LIMIT) return false;
  showToast(t('composerQueueFull', { limit: COWORK_STEER_QUEUE_LIMIT }));
  return true;
}

/** Drops the picture data, which is read again on sending. Twenty queued messages would take much memory. */
function withoutFileData(attachment: CoworkDraftAttachment): CoworkDraftAttachment {
  if (isInlineAttachment(attachment)) return attachment;
  const { dataUrl: _dataUrl, ...rest } = attachment;
  return rest;
}
