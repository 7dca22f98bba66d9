/*
 * Decides where the composer's content goes when the user submits it. Steering text leaves first,
 * by its own path; otherwise submit waits for files, reads the draft, tries it as a command, and
 * then queues it behind a running turn or sends it. Content is removed from the draft only after
 * its destination has accepted it, so a refusal leaves it for another try. Since the draft can
 * change during each wait, it is read again before the sent part is taken out.
 */
import { parseCoworkBtwCommand } from '@shared/cowork/btw/command';
import { errorText } from '@shared/errorText';
import { coworkService } from '@window/services/cowork';
import { isGoalCommand } from '@window/services/cowork/goals';
import { refusalText } from '@window/services/cowork/sending';
import { t } from '@window/services/i18n';
import { promptForSelection } from '@window/services/kits';
import { showErrorToast, showToast } from '@window/services/windowEvents';
import { CoworkCollaborationMode, coworkSlice, HOME_DRAFT_KEY } from '@window/state/cowork';
import { store } from '@window/state/store';
import { useRef, useState } from 'react';
import { preparePromptReport } from '../analytics/reportPromptSubmit';
import { type Draft, EMPTY_CONTENT, hasContent, readDraft, replaceContent, withoutSentContent } from '../draft/draft';
import { carryOutPlan, findApprovedPlan } from '../draft/planMode';
import { rememberThinkingLevel } from '../draft/thinkingLevels';
import { runGoalCommand } from '../goal/runGoalCommand';
import type { GoalInput } from '../goal/useGoalInput';
import type { SubmitPrompt } from '../types';
import { queueFollowUp, steerRunningTurn } from './followUps';
import { PLAN_MODE_PROMPT } from './planModePrompt';
import { preparePayload, type SubmitMethod } from './preparePayload';

const { openBtwThread } = coworkSlice.actions;

interface SubmissionContext {
  sessionId?: string;
  isRunning: boolean;
  isSteering: boolean;
  goalInput: GoalInput;
  /** The session belongs to a chat channel: only its own messages may follow. */
  isRemoteManaged: boolean;
  modelSupportsImage: boolean;
  codingOptimized: boolean;
  /**
   * The result decides about the draft: false keeps it and the goal input as they are.
   */
  onSubmit: SubmitPrompt;
  onGoalCommand?(): void;
  whenFilesAreTaken(): Promise<unknown>;
}

/** Sends the draft: into the running turn, to the queue behind it, or as the next turn. */
export function useSubmission(context: SubmissionContext) {
  const [isSending, setIsSending] = useState(false);
  const sending = useRef(false); // a ref, because Enter can be pressed twice before the next render

  // A running submit keeps the context of the render that created it. This ref gives it the newest
  // values after a wait, while sessionId stays the one for which the user submitted.
  const latest = useRef(context);
  latest.current = context;

  const submit = async (method: SubmitMethod): Promise<void> => {
    const { sessionId } = context;
    if (sessionId && context.isSteering) return steerRunningTurn(sessionId);
    if (context.isRunning && context.isRemoteManaged) return showToast(t('coworkSessionStillRunning'));
    // This return stands before the try, so a second press cannot release the lock that the first
    // one holds.
    if (sending.current) return;
    sending.current = true;
    try {
      await context.whenFilesAreTaken(); // waits for a picture that was pasted right before Enter
      const { isRunning, modelSupportsImage, codingOptimized } = latest.current; // the turn may have ended meanwhile
      const draftKey = sessionId ?? HOME_DRAFT_KEY;
      // Reading before the wait would miss a picture that arrived during it.
      const draft = readDraft(draftKey);
      if (!hasContent(draft)) return;
      // Commands come before the queue, so they also run during a running turn. A new task has no
      // session yet and skips this step.
      if (sessionId && !context.isRemoteManaged && (await runCommand(sessionId, draft, latest.current))) return;
      // Prepared before queueing or sending empties the draft, but called only once one of them
      // has succeeded.
      const report = preparePromptReport(draftKey, draft, method);
      if (sessionId && isRunning) {
        if (queueFollowUp(sessionId, { modelSupportsImage, codingOptimized })) report();
        return;
      }
      setIsSending(true);
      if (await sendDraft(draftKey, latest.current, method)) report();
    } catch (error) {
      showErrorToast(refusalText({ error: errorText(error) }));
    } finally {
      // Also reached by the early returns above; without it, one empty draft would block all later
      // submits.
      sending.current = false;
      setIsSending(false);
    }
  };
  return { isSending, submit };
}

/** Runs a text that is a command, or is meant to be the goal. Returns false for ordinary messages. */
async function runCommand(sessionId: string, draft: Draft, context: SubmissionContext): Promise<boolean> {
  const { goalInput, onGoalCommand } = context;
  const { text, snippets } = draft;
  const aside = parseCoworkBtwCommand(text);
  if (aside.matched) {
    store.dispatch(openBtwThread({ sessionId }));
    // A command without a question only opens the thread and counts as taken. If a question is
    // refused, the text stays in the draft, but the result is still true, so it is not sent as an
    // ordinary message too.
    const isTaken = !aside.question || (await coworkService.askInSideChat(sessionId, aside.question, snippets));
    if (isTaken)
      replaceContent(sessionId, withoutSentContent(readDraft(sessionId), { ...EMPTY_CONTENT, text, snippets }));
    return true;
  }
  // With an active goal input, " ship it " becomes "/goal start ship it", while a text that
  // already is a goal command stays unchanged. Blank text gives an empty string and so returns
  // false, which lets a draft of attachments alone go on.
  const command = isGoalCommand(text) ? text : goalInput.isActive && text.trim() && `/goal start ${text.trim()}`;
  if (!command) return false;
  if (await runGoalCommand(sessionId, command)) {
    // Names just the text as sent, since a goal command carries no attachments, snippets or
    // annotations.
    replaceContent(sessionId, withoutSentContent(readDraft(sessionId), { ...EMPTY_CONTENT, text }));
    goalInput.finish();
    onGoalCommand?.();
  }
  return true;
}

/** Returns whether the draft was sent. */
async function sendDraft(draftKey: string, context: SubmissionContext, method: SubmitMethod): Promise<boolean> {
  // This one snapshot is used for the payload, the mode and the later removal, so all three agree
  // on what was sent.
  const draft = readDraft(draftKey);
  const payload = await preparePayload(draft, context.modelSupportsImage, method);
  if (!payload) return false;
  const { goalInput } = context;
  // Shared by both ways below, which differ only in mode and skill prompt.
  const send = (mode: CoworkCollaborationMode, skillPrompt?: string) =>
    context.onSubmit(
      goalInput.isActive ? `/goal start ${payload.finalPrompt}` : payload.finalPrompt,
      skillPrompt,
      payload.imageAttachments,
      payload.mediaReferences,
      payload.selectedTextSnippets,
      draft.annotations.length > 0 ? draft.annotations : undefined,
      mode,
      draft.thinkingLevel,
      context.codingOptimized,
    );
  const isPlanning = draft.mode === CoworkCollaborationMode.Plan;
  const approvedPlan = isPlanning && findApprovedPlan(draftKey, draft.text);
  // An approved plan is carried out in default mode, with the skill prompt that carryOutPlan hands
  // over. Otherwise a planning turn gets the plan prompt in place of the one for the selection.
  const wasSent = approvedPlan
    ? await carryOutPlan(draftKey, approvedPlan, skillPrompt => send(CoworkCollaborationMode.Default, skillPrompt))
    : await send(draft.mode, isPlanning ? PLAN_MODE_PROMPT : promptForSelection(draftKey));
  if (!wasSent) return false;
  goalInput.finish();
  const rest = withoutSentContent(readDraft(draftKey), draft);
  // Read after sending, because a new task may have become a session by now.
  const { currentSessionId } = store.getState().cowork;
  if (draftKey !== HOME_DRAFT_KEY || !currentSessionId) {
    replaceContent(draftKey, rest);
    return true;
  }
  // What remains of a new task's draft moves to its session. It was worked out above, so emptying
  // the home draft first loses nothing.
  replaceContent(draftKey, EMPTY_CONTENT);
  replaceContent(currentSessionId, rest);
  takeOverChoices(currentSessionId, draft);
  return true;
}

/** The new session takes over the draft's mode, and the draft for the next task is reset. */
function takeOverChoices(sessionId: string, { mode, thinkingLevel }: Draft): void {
  const { setDraftCollaborationMode, setDraftThinkingLevel } = coworkSlice.actions;
  store.dispatch(setDraftCollaborationMode({ draftKey: sessionId, mode }));
  store.dispatch(setDraftCollaborationMode({ draftKey: HOME_DRAFT_KEY, mode: CoworkCollaborationMode.Default }));
  // Without a chosen level, nothing is stored for the session.
  if (!thinkingLevel) return;
  store.dispatch(setDraftThinkingLevel({ draftKey: sessionId, level: thinkingLevel }));
  rememberThinkingLevel(sessionId, thinkingLevel);
}
