import { hasText } from '@shared/cowork/text';
import { CoworkUiEvent, onWindowEvent } from '@window/services/windowEvents';
import { CoworkCollaborationMode, coworkSlice } from '@window/state/cowork';
import { kitSlice } from '@window/state/kitSlice';
import { store } from '@window/state/store';
import { type Ref, type RefObject, useEffect, useImperativeHandle, useRef } from 'react';
import type { ComposerHandle, ImageToAttach } from './types';

const actions = coworkSlice.actions;

/** Within this time, somebody who presses Enter twice still means what had the focus before the field. */
const DOUBLE_PRESS_MS = 400;

interface ReachableComposer {
  ref?: Ref<ComposerHandle>;
  field: RefObject<HTMLTextAreaElement | null>;
  draftKey: string;
  /** Called after the draft was emptied. */
  onClear(): void;
}

/** Lets other screens, shortcuts and buttons change the draft and focus its field. */
export function useOutsideRequests({ ref, field, draftKey, onClear }: ReachableComposer): void {
  const latestOnClear = useRef(onClear);
  latestOnClear.current = onClear;

  useImperativeHandle(ref, () => {
    const setText = (draft: string) => store.dispatch(actions.setDraftPrompt({ sessionId: draftKey, draft }));
    return {
      setValue(text, source) {
        const isTemplate = source === 'template';
        holdHeight(field.current, isTemplate && hasText(text));
        setText(text);
        if (isTemplate) requestAnimationFrame(() => showBeginning(field.current));
      },
      setImageAttachments: images =>
        void store.dispatch(actions.setDraftAttachments({ draftKey, attachments: images.map(toAttachment) })),
      setSelectedTextSnippets: snippets =>
        void store.dispatch(actions.setDraftSelectedTextSnippets({ draftKey, snippets })),
      focus: () => field.current?.focus(),
    };
  }, [draftKey, field]);

  useEffect(() => {
    const { current } = field;
    // The user goes on with what was kept.
    current?.setSelectionRange(current.value.length, current.value.length);
    // Takes the focus only if nothing else has it, so the user is never interrupted.
    if (document.activeElement === document.body) current?.focus();
  }, [field]);

  const wentOnAt = useRef(Number.NEGATIVE_INFINITY);
  const cameAt = useRef(Number.NEGATIVE_INFINITY);
  useEffect(() => {
    const note = (event: Event) => {
      const key = event instanceof KeyboardEvent ? event.key : undefined;
      if (key === 'Tab' || event.type === 'pointerdown') wentOnAt.current = performance.now();
      const isEnter = key === 'Enter' && event.target === field.current;
      if (isEnter && performance.now() < cameAt.current + DOUBLE_PRESS_MS) {
        // It would send a draft that the user has not even seen yet.
        event.preventDefault();
        event.stopPropagation();
      } else cameAt.current = Number.NEGATIVE_INFINITY;
    };
    const events = ['keydown', 'input', 'pointerdown'];
    for (const name of events) window.addEventListener(name, note, true);
    return () => {
      for (const name of events) window.removeEventListener(name, note, true);
    };
  }, [field]);

  useEffect(
    () =>
      onWindowEvent(CoworkUiEvent.FocusInput, request => {
        const { clear = true, text, resetCollaborationMode } = request ?? {};
        const { dispatch, getState } = store;
        // The text may have been there before this request, and the user has gone on with it.
        const isBegun = hasText(text) && getState().cowork.draftPrompts[draftKey]?.startsWith(text);
        if (resetCollaborationMode) {
          dispatch(actions.setDraftCollaborationMode({ draftKey, mode: CoworkCollaborationMode.Default }));
        }
        if (text !== undefined) holdHeight(field.current, false);
        if (!isBegun && (text !== undefined || clear)) {
          dispatch(actions.setDraftPrompt({ sessionId: draftKey, draft: text ?? '' }));
          dispatch(actions.clearDraftAttachments(draftKey));
          dispatch(actions.clearDraftSelectedTextSnippets(draftKey));
          latestOnClear.current();
        }
        if (text === undefined && clear) {
          dispatch(actions.setDraftKitIds({ draftKey, kitIds: [] }));
          dispatch(kitSlice.actions.clearActiveKits());
        }
        const since = performance.now();
        if (text === undefined && document.activeElement !== field.current) cameAt.current = since;
        field.current?.focus();
        requestAnimationFrame(() => {
          // On a busy machine this comes late, and the user may be elsewhere already.
          if (wentOnAt.current > since) return;
          // What closes in this moment may have taken the focus back.
          field.current?.focus();
          // The user may have to complete the text.
          if (text && !isBegun) field.current?.setSelectionRange(text.length, text.length);
        });
      }),
    [draftKey, field],
  );
}

/** Keeps the field's height, so that a long template does not push its surroundings away. */
function holdHeight(field: HTMLTextAreaElement | null, isHeld: boolean): void {
  if (field) field.style.height = isHeld ? `${field.offsetHeight}px` : '';
}

function showBeginning(field: HTMLTextAreaElement | null): void {
  field?.setSelectionRange(0, 0);
  field?.scrollTo({ top: 0 });
}

function toAttachment({ name, mimeType, base64Data, localPath }: ImageToAttach, index: number) {
  const path = localPath || `inline:${name}:reedit-${Date.now()}-${index}`;
  return { path, name, isImage: true, dataUrl: `data:${mimeType};base64,${base64Data}` };
}
