import { hasText } from '@shared/cowork/text';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { useEffect, useState } from 'react';

const { setDraftPrompt, setSteerDraft } = coworkSlice.actions;

/** Whether the composer's text goes into the running turn instead of the next one. */
export function useSteerInput(sessionId: string | undefined, isRunning: boolean) {
  const [isOpen, setIsOpen] = useState(
    () => isRunning && sessionId !== undefined && hasText(store.getState().cowork.steerDrafts[sessionId]),
  );

  // Also covers a turn that ended while another session was open.
  useEffect(() => {
    if (isRunning || !sessionId) return;
    setIsOpen(false);
    changeTexts(sessionId, closeSteerInput);
  }, [isRunning, sessionId]);

  const toggle = (open: boolean) => {
    if (!sessionId) return;
    changeTexts(sessionId, open ? openSteerInput : closeSteerInput);
    setIsOpen(open);
  };
  return { isSteering: isOpen && isRunning, open: () => toggle(true), close: () => toggle(false) };
}

function changeTexts(sessionId: string, change: (texts: Texts) => Texts): void {
  const { draftPrompts, steerDrafts } = store.getState().cowork;
  const before = { draft: draftPrompts[sessionId] ?? '', steer: steerDrafts[sessionId] ?? '' };
  const { draft, steer } = change(before);
  if (draft !== before.draft) store.dispatch(setDraftPrompt({ sessionId, draft }));
  if (steer !== before.steer) store.dispatch(setSteerDraft({ sessionId, draft: steer }));
}

/** The text for the next turn, and the one that goes into the running turn. */
export interface Texts {
  draft: string;
  steer: string;
}

/** From now on the composer's text goes into the running turn. */
export const openSteerInput = ({ draft, steer }: Texts): Texts => ({
  draft: '',
  steer: [steer, draft].filter(hasText).join('\n\n'),
});

/** Unsent steering text becomes the next message. If there already is one, it is kept for the next running turn. */
export const closeSteerInput = (texts: Texts): Texts =>
  hasText(texts.draft) || !hasText(texts.steer) ? texts : { draft: texts.steer, steer: '' };
