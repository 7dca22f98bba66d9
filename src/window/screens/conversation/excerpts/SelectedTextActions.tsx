/*
 * Shows buttons over text that the user has selected in an assistant's answer, and turns that text
 * into a snippet for the draft or for a side chat. A pointer release leads to `read`, which takes
 * the range, checks that it lies in this scroller, and keeps text, message id and position in
 * `selected`. Scrolling, Escape or a collapsed selection clears that state again. A click goes
 * through `act`, which builds the snippet from the stored text rather than from the live
 * selection.
 */
import { CoworkSelectedTextSource } from '@shared/cowork/enums';
import type { CoworkSelectedTextSnippet } from '@shared/cowork/records';
import { t } from '@window/services/i18n';
import { Button } from '@window/widgets';
import { getSelectedTextActionLeft, getSelectedTextActionTop, getSelectionAnchorRect } from '@window/widgets/text';
import { MessageCircleQuestionMark, TextQuote } from 'lucide-react';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { addSelectedTextSnippetToDraft, askSelectedTextInSideChat } from './quote';

/**
 * In pixels. `left` is the middle of the buttons, since `-translate-x-1/2` centres them on it, so
 * half a width is passed on: 110 stands for buttons 220 wide.
 */
const SELECTED_TEXT_ACTION_HALF_WIDTH = 110;
const MESSAGE_ID = 'data-cowork-assistant-message-id';

interface SelectedTextActionsProps {
  sessionId: string;
  scroller: RefObject<HTMLElement | null>;
  /** False if the session is steered from elsewhere. */
  canQuote: boolean;
}

interface SelectedText {
  text: string;
  sourceMessageId: string;
  left: number;
  top: number;
}

/** Two buttons above the selected text of an answer: quote it, or ask about it. */
export function SelectedTextActions({ sessionId, scroller, canQuote }: SelectedTextActionsProps) {
  const [selected, setSelected] = useState<SelectedText>();
  // Its div is rendered even with nothing selected, so that `read` can find the parent to measure
  // against before there are buttons.
  const place = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const read = () => {
      const range = getSelectedAssistantTextRange();
      const around = place.current?.parentElement;
      // An answer outside this scroller bears the same attribute, so the attribute alone does not
      // suffice.
      if (!range || !around || !scroller.current?.contains(range.container)) return setSelected(undefined);
      const { text, sourceMessageId, rect } = range;
      setSelected({
        text,
        sourceMessageId,
        left: getSelectedTextActionLeft(rect, around, SELECTED_TEXT_ACTION_HALF_WIDTH),
        top: getSelectedTextActionTop(rect, around),
      });
    };
    // The selection is complete only after the event.
    const readSoon = () => setTimeout(read);
    const close = () => setSelected(undefined);
    // Fires throughout a drag too, so a selection that still has text is left to `pointerup`.
    const onSelectionChange = () => {
      if (window.getSelection()?.isCollapsed) close();
    };
    const onKeyDown = ({ key }: KeyboardEvent) => {
      if (key === 'Escape') close();
    };
    const element = scroller.current;
    // One abort removes all four listeners, on the document and on the scroller alike.
    const listening = new AbortController();
    const { signal } = listening;
    document.addEventListener('pointerup', readSoon, { signal });
    document.addEventListener('selectionchange', onSelectionChange, { signal });
    document.addEventListener('keydown', onKeyDown, { signal });
    element?.addEventListener('scroll', close, { signal });
    return () => listening.abort();
  }, [scroller]);

  // Copies the text first, then clears selection and state, and only then hands the snippet on, so
  // the buttons are gone whatever `use` does with it. The random part of the id keeps two snippets
  // of the same millisecond apart.
  const act = (use: (snippet: CoworkSelectedTextSnippet) => void, idPrefix: string) => () => {
    if (!selected) return;
    const { text, sourceMessageId } = selected;
    const createdAt = Date.now();
    window.getSelection()?.removeAllRanges();
    setSelected(undefined);
    use({
      id: `${idPrefix}-${createdAt}-${Math.random().toString(36).slice(2, 8)}`,
      text,
      sourceMessageId,
      sourceId: sourceMessageId,
      sourceMessageType: CoworkSelectedTextSource.AssistantMessage,
      sourceType: CoworkSelectedTextSource.AssistantMessage,
      createdAt,
    });
  };
  const askAside = (snippet: CoworkSelectedTextSnippet) => askSelectedTextInSideChat(sessionId, snippet);
  return (
    <div ref={place}>
      {selected && (
        <div
          className="absolute z-10 flex -translate-x-1/2 animate-appear rounded-lg bg-surface-raised p-0.5 shadow-floating"
          style={{ left: selected.left, top: selected.top }}
          // A press would clear the selection before the click.
          onPointerDown={event => event.preventDefault()}
          onPointerUp={event => event.nativeEvent.stopPropagation()}
        >
          {canQuote && (
            <Button
              look="quiet"
              size="small"
              icon={<TextQuote size={14} />}
              onClick={act(addSelectedTextSnippetToDraft, 'selected-text')}
            >
              {t('coworkSelectedTextQuote')}
            </Button>
          )}
          <Button
            look="quiet"
            size="small"
            icon={<MessageCircleQuestionMark size={14} />}
            onClick={act(askAside, 'btw-selected-text')}
          >
            {t('coworkSelectedTextAskAside')}
          </Button>
        </div>
      )}
    </div>
  );
}

/** Returns nothing if the selection does not lie within one answer. */
function getSelectedAssistantTextRange() {
  const selection = window.getSelection();
  if (!selection || selection.isCollapsed || selection.rangeCount === 0) return undefined;
  const range = selection.getRangeAt(0);
  const answer = answerOf(range.startContainer);
  const text = selection.toString().trim();
  // Both ends must be in the same element: a drag from one answer into the next gives two
  // different ones, and so nothing. Blank text is dropped as well.
  if (!answer || answer !== answerOf(range.endContainer) || !text) return undefined;
  const sourceMessageId = answer.getAttribute(MESSAGE_ID)!;
  return { text, sourceMessageId, rect: getSelectionAnchorRect(range), container: answer };
}

/**
 * A selection mostly starts and ends in text nodes, which have no `closest`, so the search begins
 * at their parent.
 */
const answerOf = (node: Node) => (node instanceof Element ? node : node.parentElement)?.closest(`[${MESSAGE_ID}]`);
