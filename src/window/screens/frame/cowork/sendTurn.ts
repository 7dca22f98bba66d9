import type { CoworkImageAttachment } from '@shared/cowork/records';
import { buildCoworkContinuationSystemPrompt, coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { showToast } from '@window/services/windowEvents';
import { CoworkCollaborationMode } from '@window/state/cowork';
import { store } from '@window/state/store';
import { resolveHomeFolder, type SubmitPrompt } from '../../composer';
import { isEngineReadyForSession } from '../engine/engineStatus';

let isSending = false;

/** One at a time: a double click sends once. */
const guarded =
  (send: SubmitPrompt): SubmitPrompt =>
  async (...turn) => {
    if (isSending) return false;
    const status = coworkService.getOpenClawEngineStatusSnapshot();
    if (status && !isEngineReadyForSession(status)) {
      showToast(t('coworkErrorEngineNotReady'));
      return false;
    }
    isSending = true;
    try {
      return await send(...turn);
    } finally {
      isSending = false;
    }
  };

/** A plan is made without skills. An absent list would give the turn those of its message. */
const runtimeSkillsOf = (mode: CoworkCollaborationMode) =>
  mode === CoworkCollaborationMode.Plan ? { runtimeSkillIds: [] } : {};

function logAttachments(images: CoworkImageAttachment[] = []): void {
  console.log('[CoworkView] handleContinueSession called', {
    hasImageAttachments: images.length > 0,
    imageAttachmentsCount: images.length,
    imageAttachmentsNames: images.map(({ name }) => name),
    imageAttachmentsBase64Lengths: images.map(({ base64Data }) => base64Data.length),
  });
}

/** Sends the next turn of the session on screen. */
export const continueTask = guarded(
  async (
    prompt,
    skillPrompt,
    imageAttachments,
    mediaReferences,
    selectedTextSnippets,
    browserAnnotations,
    mode = CoworkCollaborationMode.Default,
    _thinkingLevel,
    codingOptimized,
  ) => {
    const { currentSession, config } = store.getState().cowork;
    if (!currentSession) return false;
    logAttachments(imageAttachments);
    return coworkService.continueSession({
      sessionId: currentSession.id,
      prompt,
      systemPrompt: buildCoworkContinuationSystemPrompt(skillPrompt, config.systemPrompt),
      ...{ imageAttachments, mediaReferences, selectedTextSnippets, browserAnnotations },
      ...runtimeSkillsOf(mode),
      codingOptimized: codingOptimized ?? currentSession.codingOptimized ?? config.codingOptimizationEnabled ?? true,
    });
  },
);

/** Starts a task of the current agent; it becomes the session on screen. */
export const startTask = guarded(
  async (
    prompt,
    skillPrompt,
    imageAttachments,
    mediaReferences,
    selectedTextSnippets,
    browserAnnotations,
    mode = CoworkCollaborationMode.Default,
    thinkingLevel,
    codingOptimized,
  ) => {
    const { cowork, agent } = store.getState();
    const { session } = await coworkService.startSession({
      prompt,
      systemPrompt: buildCoworkContinuationSystemPrompt(skillPrompt, cowork.config.systemPrompt),
      ...{ imageAttachments, mediaReferences, selectedTextSnippets, browserAnnotations },
      ...runtimeSkillsOf(mode),
      agentId: agent.currentAgentId,
      cwd: resolveHomeFolder(),
      thinkingLevel,
      codingOptimized: codingOptimized ?? cowork.config.codingOptimizationEnabled ?? true,
    });
    return !!session;
  },
);
