/*
 * Turns a submitted prompt into a request to the cowork service: continueTask for an existing
 * session, startTask for a new one. Both are wrapped by guarded, which holds the draft's key in
 * the shared sending set, waits while the engine starts, refuses with a toast if the engine is not
 * ready, and clears the draft's selection only after a successful send. Each then assembles its
 * request from the store and lets findStandInModel decide whether a model must be named. The
 * boolean result tells the caller whether the message went out.
 */
import type { CoworkImageAttachment, CoworkSession } from '@shared/cowork/records';
import { OpenClawEnginePhase, type OpenClawEngineStatus } from '@shared/openclawEngine/records';
import { configService } from '@window/services/config';
import { buildCoworkContinuationSystemPrompt, coworkService } from '@window/services/cowork';
import { isEngineReadyForSession } from '@window/services/engine/status';
import { resolveHomeFolder } from '@window/services/homeFolders';
import { t } from '@window/services/i18n';
import { clearSelection, selectionForTurn } from '@window/services/kits';
import { isModelAccessible, toOpenClawModelRef } from '@window/services/models/model';
import { resolveOpenClawModelRef } from '@window/services/models/modelRef';
import { isDefaultModel } from '@window/services/models/providerModels';
import { selectAgentSelectedModel } from '@window/services/models/selection';
import { showToast } from '@window/services/windowEvents';
import { CoworkCollaborationMode, HOME_DRAFT_KEY } from '@window/state/cowork';
import { store } from '@window/state/store';
import type { SubmitPrompt } from '../../composer';

/** Drafts whose message is being sent. */
const sending = new Set<string>();

/** The user doesn't see a short restart of the engine, so the message waits for its end. */
async function getStatusAfterStart(): Promise<OpenClawEngineStatus | null> {
  const status = coworkService.getOpenClawEngineStatusSnapshot();
  if (status?.phase !== OpenClawEnginePhase.Starting) return status;
  // Settles on the first phase other than starting, which may also be an error; guarded judges it
  // afterwards. Until then the draft's key stays taken.
  return new Promise(resolve => {
    const stopListening = coworkService.onOpenClawEngineStatus(next => {
      if (next.phase === OpenClawEnginePhase.Starting) return;
      stopListening();
      resolve(next);
    });
  });
}

/** Ignores a second call while the first is still sending, as after a double click. */
const guarded =
  (draftKey: string, send: SubmitPrompt): SubmitPrompt =>
  async (...turn) => {
    // No await stands between this check and the add, so two calls in the same tick cannot both
    // pass.
    if (sending.has(draftKey)) return false;
    sending.add(draftKey);
    try {
      const status = await getStatusAfterStart();
      // A null status, meaning that none is known yet, does not hold the message back.
      if (status && !isEngineReadyForSession(status)) {
        showToast(t('coworkErrorEngineNotReady'));
        return false;
      }
      const wasSent = await send(...turn);
      if (wasSent) clearSelection(draftKey);
      return wasSent;
    } finally {
      // Also runs after a refusal or a thrown error; otherwise the draft could not send again.
      sending.delete(draftKey);
    }
  };

function logAttachments(images: CoworkImageAttachment[] = []): void {
  // Logs the length of the picture data instead of the data itself, which would flood the console.
  console.log('[CoworkView] handleContinueSession called', {
    hasImageAttachments: images.length > 0,
    imageAttachmentsCount: images.length,
    imageAttachmentsNames: images.map(({ name }) => name),
    imageAttachmentsBase64Lengths: images.map(({ base64Data }) => base64Data.length),
  });
}

/**
 * The model that is shown in place of the wanted one, while the account that has it is away. An open task still shows a
 * model that only needs a sign-in.
 */
function findStandInModel(session?: Pick<CoworkSession, 'modelOverride'>): string | undefined {
  const { agent, model } = store.getState();
  const agentId = agent.currentAgentId;
  const ofAgent = agent.agents.find(({ id }) => id === agentId)?.model ?? '';
  // An empty override counts as none, so the agent's model applies then.
  const wanted = session?.modelOverride || ofAgent;
  const found = resolveOpenClawModelRef(wanted, model.availableModels);
  // For an open task it is enough that the model is listed, while a new task also needs access to
  // it. A listed hosted model without access is therefore kept in the first case and replaced in
  // the second.
  if (found && (session || isModelAccessible(found))) return undefined;
  const shown = selectAgentSelectedModel(model, agentId, ofAgent);
  // If no model was wanted and the shown one is the configured default, the request needs no
  // override.
  return wanted || !isDefaultModel(shown, configService.getConfig()) ? toOpenClawModelRef(shown) : undefined;
}

/** Sends the next turn of the given session, which may no longer be the open one once its pictures are read. */
export const continueTask = (sessionId: string): SubmitPrompt =>
  guarded(
    sessionId,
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
      const session = currentSession?.id === sessionId ? currentSession : undefined;
      logAttachments(imageAttachments);
      const standIn = session && findStandInModel(session);
      if (standIn) await coworkService.patchSession(sessionId, { model: standIn });
      return coworkService.continueSession({
        sessionId,
        prompt,
        systemPrompt: buildCoworkContinuationSystemPrompt(skillPrompt, config.systemPrompt),
        imageAttachments,
        mediaReferences,
        selectedTextSnippets,
        browserAnnotations,
        ...selectionForTurn(sessionId, mode === CoworkCollaborationMode.Plan),
        codingOptimized: codingOptimized ?? session?.codingOptimized ?? config.codingOptimizationEnabled ?? true,
      });
    },
  );

/** Starts a task of the current agent; it becomes the session on screen. */
export const startTask = guarded(
  HOME_DRAFT_KEY,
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
      imageAttachments,
      mediaReferences,
      selectedTextSnippets,
      browserAnnotations,
      ...selectionForTurn(HOME_DRAFT_KEY, mode === CoworkCollaborationMode.Plan),
      agentId: agent.currentAgentId,
      modelOverride: findStandInModel(),
      cwd: resolveHomeFolder(),
      thinkingLevel,
      codingOptimized: codingOptimized ?? cowork.config.codingOptimizationEnabled ?? true,
    });
    // Without a session the start has failed, and the false result makes guarded keep the
    // selection for another try.
    return !!session;
  },
);
