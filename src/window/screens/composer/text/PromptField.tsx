/*
 * Connects the text area to the store. Depending on isSteering, it shows and changes either the
 * steering text or the draft of the same key, so switching modes swaps the visible text without
 * copying it. Key presses go to handlePromptKey, and the first real draft text is reported once.
 */
import { hasText } from '@shared/cowork/text';
import type { MediaMentionLabel } from '@window/services/cowork/payload';
import { coworkSlice } from '@window/state/cowork';
import { useAppDispatch, useAppSelector } from '@window/state/store';
import { type ClipboardEvent, type RefObject, useRef } from 'react';
import { getPromptTextAnalyticsParams } from '../analytics/promptFields';
import { reportPromptControl } from '../reports';
import { PromptTextArea } from './PromptTextArea';
import { handlePromptKey } from './promptKeys';

interface PromptFieldProps {
  ref: RefObject<HTMLTextAreaElement | null>;
  draftKey: string;
  /** The text goes into the running turn instead of the next one. */
  isSteering: boolean;
  labels: readonly MediaMentionLabel[];
  placeholder: string;
  disabled: boolean;
  canSend: boolean;
  onSend(): void;
  /** Leaves the current special mode. Undefined when there is none. */
  onEscape?(): void;
  onPaste(event: ClipboardEvent): void;
  className: string;
}

const { setDraftPrompt, setSteerDraft } = coworkSlice.actions;

/** Kept separate so that each key press re-renders only this part of the composer. */
export function PromptField(props: PromptFieldProps) {
  // The key handlers and canSend are taken out here because PromptTextArea passes unknown props on
  // to the DOM element.
  const { draftKey, isSteering, placeholder, canSend, onSend, onEscape, ...rest } = props;
  const dispatch = useAppDispatch();
  // The fallback keeps the text area controlled when nothing is stored for the key.
  const text = useAppSelector(({ cowork }) => (isSteering ? cowork.steerDrafts : cowork.draftPrompts)[draftKey] ?? '');
  // Lasts as long as the mounted field, so emptying the draft and starting again is not reported
  // twice. A ref suffices, as nothing shown depends on it.
  const hasBegun = useRef(false);

  const change = (draft: string) => {
    // Steering text returns early and never counts as a started draft.
    if (isSteering) return dispatch(setSteerDraft({ sessionId: draftKey, draft }));
    dispatch(setDraftPrompt({ sessionId: draftKey, draft }));
    if (hasBegun.current || !hasText(draft)) return;
    hasBegun.current = true;
    // The length is taken without outer blanks: pasting "  hi " reports 2.
    reportPromptControl('draft_started', {
      promptLength: draft.trim().length,
      ...getPromptTextAnalyticsParams(draft),
    });
  };
  const keys = { canSend, onSend, onEscape };
  return (
    <PromptTextArea
      {...rest}
      data-composer-field
      value={text}
      placeholder={placeholder}
      aria-label={placeholder}
      onChange={event => change(event.target.value)}
      onKeyDown={event => handlePromptKey(event, keys)}
    />
  );
}
