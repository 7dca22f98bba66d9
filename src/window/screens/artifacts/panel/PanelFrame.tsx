/*
 * Lays out the conversation, the composer and the panel in a grid of two columns and two rows. The
 * measured width of the frame and the wanted width from the store go through fitPanel, which
 * decides whether the panel gets the second column or spans both above the composer. The open flag
 * lives in the store, while being enlarged and hiding the composer are local state that ends with
 * the enlarged panel. The panel, the finder and the last exchange come from a module loaded later,
 * so each waits for it.
 */
import { t } from '@window/services/i18n';
import { CoworkUiEvent, onWindowEvent, raiseWindowEvent } from '@window/services/windowEvents';
import { useAppSelector } from '@window/state/store';
import { classNames, IconButton } from '@window/widgets';
import { lazyModule } from '@window/widgets/text';
import { MessageSquare } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useElementSize } from '../previews/frame/useElementSize';
import { ArtifactPanelErrorBoundary } from './ArtifactPanelErrorBoundary';
import { fitPanel } from './geometry';
import { togglePanel } from './togglePanel';
import { ARTIFACT_PANEL_TRANSITION_MS, useTransition } from './useTransition';

/** What the first picture of a conversation does without. */
const useLateParts = lazyModule(() => import('./late'));

interface PanelFrameProps {
  sessionId: string;
  /**
   * Hiding only sets an attribute on the element around it, so it stays mounted and keeps its
   * state.
   */
  composer: ReactNode;
  /** The conversation. */
  children: ReactNode;
}

/**
 * A conversation with its composer, and what the agent made beside it. Where there is no room beside it, or when the
 * user enlarges the panel, that lies over the conversation and leaves the composer free.
 */
export function PanelFrame({ sessionId, composer, children }: PanelFrameProps) {
  const late = useLateParts();
  // State instead of a ref, so that a render follows once the element exists and useElementSize
  // gets it.
  const [frame, setFrame] = useState<HTMLDivElement | null>(null);
  const size = useElementSize(frame);
  const isOpen = useAppSelector(({ artifact }) => artifact.panelOpenBySession[sessionId] === true);
  const wantedWidth = useAppSelector(({ artifact }) => artifact.panelWidth);
  // When the panel closes, isMounted stays true until the transition is over, so the panel can
  // fade out before it is removed.
  const { isMounted, isMoving } = useTransition(sessionId, isOpen);
  const [expandedId, setExpandedId] = useState<string>();
  // Set while rendering, so React starts again before anything is drawn with the old value.
  // Waiting for isMounted to end, not isOpen, keeps the panel enlarged while it fades out. The
  // condition is false once the id is cleared, so this doesn't repeat.
  if (expandedId && (expandedId !== sessionId || !isMounted)) setExpandedId(undefined);
  const isExpanded = expandedId === sessionId;
  const [isComposerHidden, showOrHideComposer] = useHiddenComposer(isExpanded);
  // The shortcut acts on the session shown now: with another sessionId the old listener is removed
  // and a new one added.
  useEffect(() => onWindowEvent(CoworkUiEvent.ShortcutToggleArtifacts, () => togglePanel(sessionId)), [sessionId]);

  // Until the frame is measured its width counts as 0. That leaves no room beside the
  // conversation, so isOver is true and no column is reserved.
  const { width, maxWidth, isOver } = fitPanel(wantedWidth, size?.width ?? 0, isExpanded);
  // Asked as if the panel weren't enlarged, so enlarging it doesn't change the answer that the
  // finder gets.
  const hasRoom = !fitPanel(wantedWidth, size?.width ?? 0, false).isOver;
  // A closed panel and one that lies over the conversation take no column. The panel's content
  // keeps its full width while the column shrinks to 0, so it is clipped and not squeezed.
  const columnWidth = isOpen && !isOver ? width : 0;
  return (
    <div
      ref={setFrame}
      className={classNames(
        'relative grid min-h-0 flex-1 grid-rows-[minmax(0,1fr)_auto]',
        isMoving && 'transition-[grid-template-columns] ease-out motion-reduce:transition-none',
      )}
      style={{
        gridTemplateColumns: `minmax(0, 1fr) ${columnWidth}px`,
        transitionDuration: `${ARTIFACT_PANEL_TRANSITION_MS}ms`,
      }}
    >
      <div className="col-start-1 row-start-1 min-h-0" inert={isOpen && isOver}>
        {children}
      </div>
      <div
        hidden={isComposerHidden}
        className={classNames('col-start-1 row-start-2 min-w-0', isOpen && isOver && 'border-t pt-3')}
      >
        {late && isExpanded && <late.LastExchange sessionId={sessionId} onHideComposer={showOrHideComposer} />}
        {composer}
      </div>
      {isComposerHidden && (
        <IconButton
          label={t('artifactBrowserShowInput')}
          className="absolute right-4 bottom-4 z-20 bg-surface-raised shadow-floating"
          onClick={showOrHideComposer}
        >
          <MessageSquare aria-hidden="true" className="size-4" />
        </IconButton>
      )}
      {late && <late.ArtifactFinder sessionId={sessionId} hasRoom={hasRoom} />}
      {isMounted && late && (
        <div
          inert={!isOpen}
          className={classNames(
            'z-10 row-start-1 min-w-0 overflow-hidden transition-opacity duration-200 ease-out animate-appear motion-reduce:animate-none motion-reduce:transition-none',
            isOver ? 'col-span-2 col-start-1' : 'col-start-2 row-span-2',
            !isOpen && 'opacity-0',
          )}
        >
          <div className="h-full" style={{ width: isOver ? undefined : width }}>
            <ArtifactPanelErrorBoundary key={sessionId} sessionId={sessionId}>
              <late.ArtifactPanel
                sessionId={sessionId}
                isExpanded={isExpanded}
                width={width}
                maxWidth={maxWidth}
                isOver={isOver}
                onExpand={() => setExpandedId(isExpanded ? undefined : sessionId)}
              />
            </ArtifactPanelErrorBoundary>
          </div>
        </div>
      )}
    </div>
  );
}

/** An enlarged panel can have the composer's place too, until somebody wants to write. */
function useHiddenComposer(isExpanded: boolean): [isHidden: boolean, toggle: () => void] {
  const [isHidden, setHidden] = useState(false);
  // Shrinking or closing the panel, or changing the session, brings the composer back; enlarging
  // again starts with it visible.
  if (isHidden && !isExpanded) setHidden(false);
  // A hidden field can't take the focus, so a request for it first shows the composer and is then
  // raised again. Listening only while hidden matters: otherwise the repeated event would come
  // back here and be raised without end.
  useEffect(() => {
    if (!isHidden) return;
    return onWindowEvent(CoworkUiEvent.FocusInput, () => {
      setHidden(false);
      focusComposerSoon();
    });
  }, [isHidden]);
  // Here isHidden is the value before the press, so the focus moves only when the composer comes
  // back.
  const toggle = () => {
    setHidden(!isHidden);
    if (isHidden) focusComposerSoon();
  };
  return [isHidden, toggle];
}

/** Once it can be seen. */
const focusComposerSoon = () => setTimeout(() => raiseWindowEvent(CoworkUiEvent.FocusInput, { clear: false }));
