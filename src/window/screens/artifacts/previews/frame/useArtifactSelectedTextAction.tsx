/*
 * Turns a text selection inside a preview into a button that adds the text to the prompt. A mouse
 * release, or a key release meant for the preview's panel, reads the window's selection, checks
 * that it lies within the container and keeps its text and place as the pending action. While an
 * action is pending, listeners on the document drop it on a press elsewhere or on Escape. A click
 * on the button hands the text over as a snippet and clears the selection.
 */
import type { ArtifactTextSnippet } from '@shared/cowork/records';
import type { Artifact } from '@window/services/artifacts';
import { t } from '@window/services/i18n';
import { log } from '@window/services/log';
import { isTextEditingActive } from '@window/services/shortcuts/textEditing';
import { Button } from '@window/widgets';
import { getSelectedTextActionLeft, getSelectedTextActionTop, getSelectionAnchorRect } from '@window/widgets/text';
import { type ReactNode, type RefObject, useCallback, useEffect, useRef, useState } from 'react';
import type { SelectedTextContext } from '../types';

const SELECTED_TEXT_ACTION_HALF_WIDTH = 72;
/**
 * How long a mouse release is ignored after a press that closed the button. With a press at 1000
 * ms, a release at 1100 ms does nothing, while one at 1250 ms is looked at again.
 */
const SELECTED_TEXT_ACTION_SUPPRESS_MS = 250;
const MARK = 'data-cowork-selected-text-action';

interface SelectedTextActionOptions {
  artifact: Artifact;
  selectedTextContext?: SelectedTextContext;
  sourceType: ArtifactTextSnippet['sourceType'];
}

interface SelectedTextAction {
  /**
   * Undefined while nothing is selected. Its position is computed relative to the container, so it
   * has to be rendered inside that element.
   */
  actionButton: ReactNode;
  /** For the element that scrolls, which has to be positioned: the button is placed in it. */
  containerRef: RefObject<HTMLDivElement | null>;
  handleMouseUp(): void;
}

/** Offers to add selected text to the prompt, with a button above the selection. */
export function useArtifactSelectedTextAction({
  artifact,
  selectedTextContext,
  sourceType,
}: SelectedTextActionOptions): SelectedTextAction {
  const containerRef = useRef<HTMLDivElement>(null);
  const [action, setAction] = useState<{ text: string; left: number; top: number }>();
  const suppressedUntil = useRef(0);
  const isEnabled = selectedTextContext?.enabled === true;

  // Without options only the button goes and the selection stays, so text that cannot be added can
  // still be copied.
  const close = useCallback(({ clearSelection = false, suppressNextMouseUp = false } = {}) => {
    if (suppressNextMouseUp) suppressedUntil.current = Date.now() + SELECTED_TEXT_ACTION_SUPPRESS_MS;
    if (clearSelection) window.getSelection()?.removeAllRanges();
    setAction(undefined);
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a selection belongs to the text that was on the screen
  useEffect(() => close({ clearSelection: true }), [artifact.id, isEnabled, close]);

  // The effect depends on this flag and not on the action, so a new selection that replaces an
  // open one keeps the same listeners.
  const isOpen = action !== undefined;
  useEffect(() => {
    if (!isOpen) return;
    const onPointerDown = ({ target }: PointerEvent) => {
      // A press on the button itself must not close it, or the action would be gone before the
      // click arrives.
      if (target instanceof Element && target.closest(`[${MARK}]`)) return;
      // The end of this very press must not bring the button back.
      close({ clearSelection: true, suppressNextMouseUp: true });
    };
    const onKeyDown = ({ key }: KeyboardEvent) => {
      if (key === 'Escape') close({ clearSelection: true });
    };
    document.addEventListener('pointerdown', onPointerDown);
    document.addEventListener('keydown', onKeyDown);
    return () => {
      document.removeEventListener('pointerdown', onPointerDown);
      document.removeEventListener('keydown', onKeyDown);
    };
  }, [isOpen, close]);

  const handleMouseUp = () => {
    if (!isEnabled || Date.now() < suppressedUntil.current) return;
    suppressedUntil.current = 0;
    const container = containerRef.current;
    const selected = container && selectedWithin(container);
    // An empty selection, or one that leaves the container, takes away a button that is still
    // showing from before.
    if (!selected) return close();
    const { text, range } = selected;
    const anchor = getSelectionAnchorRect(range);
    setAction({
      text,
      left: getSelectedTextActionLeft(anchor, container, SELECTED_TEXT_ACTION_HALF_WIDTH),
      top: getSelectedTextActionTop(anchor, container),
    });
    const what = `${sourceType} artifact ${artifact.id}; selected ${text.length} characters`;
    log('debug', 'ArtifactSelectedText', `prepared an add-to-chat action for ${what}`);
  };

  // The key listeners are registered again only when isEnabled changes. Through this ref they
  // still reach the handler of the latest render, with its current artifact and source type.
  const latestHandleMouseUp = useRef(handleMouseUp);
  latestHandleMouseUp.current = handleMouseUp;
  useEffect(() => {
    if (!isEnabled) return;
    /** The preview in front, if the keys are meant for its panel. */
    const findContainer = ({ target }: KeyboardEvent) => {
      const container = containerRef.current;
      const panel = container?.closest('[data-artifact-panel]');
      // A container without a surrounding panel gets no keys, nor does one in an inert part of the
      // page. While text is being edited, keys keep their usual meaning, so select-all stays
      // within the field.
      const isMeant = panel?.contains(target as Node) && !container!.closest('[inert]') && !isTextEditingActive();
      return isMeant ? container : null;
    };
    const onKeyDown = (event: KeyboardEvent) => {
      // The lower case also catches the letter when Caps Lock or Shift is on.
      if (event.key.toLowerCase() !== 'a' || !(event.ctrlKey || event.metaKey)) return;
      const container = findContainer(event);
      if (!container) return;
      // Else everything in the window would be selected.
      event.preventDefault();
      window.getSelection()?.selectAllChildren(container);
    };
    // Covers selections made without the mouse, such as Shift with the arrows or the select-all
    // above. Other keys end here too: after Escape the selection is already cleared, so the
    // handler finds nothing and the button stays away.
    const onKeyUp = (event: KeyboardEvent) => {
      if (findContainer(event)) latestHandleMouseUp.current();
    };
    document.addEventListener('keydown', onKeyDown);
    document.addEventListener('keyup', onKeyUp);
    return () => {
      document.removeEventListener('keydown', onKeyDown);
      document.removeEventListener('keyup', onKeyUp);
    };
  }, [isEnabled]);

  const add = () => {
    if (!action || !isEnabled) return;
    selectedTextContext.onAddSelectedText({
      id: `selected-text-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`,
      text: action.text,
      sourceId: artifact.id,
      sourceType,
      artifactId: artifact.id,
      sourceTitle: artifact.fileName || artifact.title,
      ...(artifact.filePath && { sourcePath: artifact.filePath }),
      createdAt: Date.now(),
    });
    // If the selection stayed, the next key release in the panel would offer the same text again.
    close({ clearSelection: true });
  };

  const actionButton = action && (
    <Button
      {...{ [MARK]: '' }}
      size="small"
      className="absolute z-10 -translate-x-1/2 shadow-floating"
      style={{ left: action.left, top: action.top }}
      // Else its place would look at the selection again.
      onMouseUp={event => event.stopPropagation()}
      onClick={add}
    >
      {t('coworkSelectedTextAddToChat')}
    </Button>
  );
  return { actionButton, containerRef, handleMouseUp };
}

/** Nothing for a selection that is empty or reaches out of the container. */
function selectedWithin(container: HTMLElement): { text: string; range: Range } | undefined {
  const selection = window.getSelection();
  // getRangeAt throws when there is no range, so the count is checked first.
  if (!selection || selection.isCollapsed || selection.rangeCount === 0) return undefined;
  const range = selection.getRangeAt(0);
  const text = selection.toString().trim();
  // Both ends are checked, because a drag can start in the preview and end outside of it. Text of
  // nothing but spaces is empty after trimming and counts as no selection.
  const isInside = [range.startContainer, range.endContainer].every(node => container.contains(node));
  return text && isInside ? { text, range } : undefined;
}
