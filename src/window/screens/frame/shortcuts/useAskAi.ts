/*
 * Listens for requests to begin a task with a given prompt. A valid request clears the current
 * session, fills the home draft, shows the cowork view and, after a short delay, raises the event
 * that focuses the input. The listener lives as long as the component and reaches the newest
 * callback through a ref. All other state is in the store.
 */
import { coworkService } from '@window/services/cowork';
import { log } from '@window/services/log';
import { CoworkUiEvent, onWindowEvent, raiseWindowEvent } from '@window/services/windowEvents';
import { CoworkCollaborationMode, coworkSlice, HOME_DRAFT_KEY } from '@window/state/cowork';
import { quickActionSlice } from '@window/state/quickActionSlice';
import { store } from '@window/state/store';
import { useEffect, useRef } from 'react';

const FOCUS_DELAY_MS = 50;

/** Any screen can open a new task with a prompt that it has prepared. */
export function useAskAi(showCowork: () => void): void {
  const latestShowCowork = useRef(showCowork);
  // Renewed at each drawing, so the effect can run once and still call the current callback.
  latestShowCowork.current = showCowork;

  useEffect(() => {
    let focusTimer: ReturnType<typeof setTimeout> | undefined;
    const stopListening = onWindowEvent('app:ask-ai', prompt => {
      // Trimming serves the test only; the prompt is passed on as it came.
      if (typeof prompt !== 'string' || !prompt.trim()) {
        console.warn('[AskAI] ignored navigation request because the prompt was empty.');
        return;
      }
      // Must come before `clearSession`, since it records whether a session was open.
      logRequest(prompt);
      coworkService.clearSession({ restoreAgentSkills: true });
      prepareHomeDraft(prompt);
      latestShowCowork.current();
      // Of several quick requests, only the last moves the focus, with its own text.
      clearTimeout(focusTimer);
      focusTimer = setTimeout(() => raiseWindowEvent(CoworkUiEvent.FocusInput, { text: prompt }), FOCUS_DELAY_MS);
    });
    return () => {
      stopListening();
      // Keeps a pending focus from firing after the unmounting.
      clearTimeout(focusTimer);
    };
  }, []);
}

function logRequest(prompt: string): void {
  const { currentSessionId, remoteManaged } = store.getState().cowork;
  // Records the length of the prompt, not its text.
  const line = `opening new chat with prefilled prompt; hadCurrentSession=${!!currentSessionId}, remoteManaged=${remoteManaged}, promptLength=${prompt.length}`;
  log('debug', 'AskAI', line);
}

/**
 * Resets whatever an earlier draft left under the home key: quick action, mode, attachments and
 * snippets. The new prompt would otherwise be sent along with them.
 */
function prepareHomeDraft(prompt: string): void {
  const { setDraftCollaborationMode, setDraftPrompt, clearDraftAttachments, clearDraftSelectedTextSnippets } =
    coworkSlice.actions;
  store.dispatch(quickActionSlice.actions.clearSelection());
  store.dispatch(setDraftCollaborationMode({ draftKey: HOME_DRAFT_KEY, mode: CoworkCollaborationMode.Default }));
  store.dispatch(setDraftPrompt({ sessionId: HOME_DRAFT_KEY, draft: prompt }));
  store.dispatch(clearDraftAttachments(HOME_DRAFT_KEY));
  store.dispatch(clearDraftSelectedTextSnippets(HOME_DRAFT_KEY));
}
