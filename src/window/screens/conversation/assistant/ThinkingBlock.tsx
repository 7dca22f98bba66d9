/*
 * Shows the model's reasoning behind a button that folds and unfolds it. The streaming flag in the
 * message's metadata drives both parts: it opens and folds the block when it changes, and it lets
 * the inner box follow the growing text. Between two changes of the flag the reader's own choice
 * holds.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { getLengthBucket } from '@window/services/analytics';
import { t } from '@window/services/i18n';
import { ChevronRightIcon, classNames } from '@window/widgets';
import { reportConversationBlockAction } from '@window/widgets/text';
import { Sparkles } from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';
import { distanceToBottomOf, REATTACH_DISTANCE } from '../scrolling/position';

/** What the model thought before it answered: open while it is being written, folded afterwards. */
export function ThinkingBlock({ message: { content, metadata } }: { message: CoworkMessage }) {
  const isStreaming = !!metadata?.isStreaming;
  const [isExpanded, setExpanded] = useState(isStreaming);
  const [wasStreaming, setWasStreaming] = useState(isStreaming);
  // Setting state while rendering makes React render again before it paints, so the old fold state
  // does not flash up. Storing the new flag first ends the loop: the next pass finds both equal.
  if (isStreaming !== wasStreaming) {
    setWasStreaming(isStreaming);
    setExpanded(isStreaming);
  }

  const toggle = () => {
    // Reported before the flip, so `isExpanded` still tells the state the reader is leaving.
    reportConversationBlockAction(isExpanded ? 'thinking_collapse' : 'thinking_expand', 'thinking', {
      isStreaming,
      thinkingLength: content.length,
      thinkingLengthBucket: getLengthBucket(content.length),
      thinkingLineCount: content.split('\n').length,
    });
    setExpanded(!isExpanded);
  };

  return (
    <div className="py-0.5">
      <button
        type="button"
        aria-expanded={isExpanded}
        onClick={toggle}
        className="-ml-1.5 flex h-7 items-center gap-2 rounded-md px-1.5 text-small text-text-muted hover:bg-surface-hover hover:text-text-secondary"
      >
        <Sparkles aria-hidden="true" className="size-3.5" />
        {t('reasoning')}
        {isStreaming && <span className="size-1.5 animate-pulse rounded-full bg-primary" />}
        <ChevronRightIcon className={classNames('size-3.5 transition-transform', isExpanded && 'rotate-90')} />
      </button>
      {isExpanded && <Thoughts text={content} isGrowing={isStreaming} />}
    </div>
  );
}

/** The newest line stays in view until the reader scrolls away from it. */
function Thoughts({ text, isGrowing }: { text: string; isGrowing: boolean }) {
  const box = useRef<HTMLDivElement>(null);
  // A finished thought that is unfolded later starts as false and therefore opens at its
  // beginning.
  const isAtEnd = useRef(isGrowing);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every word moves the end
  useLayoutEffect(() => {
    // Runs before the paint, so new words do not appear below the edge first. The scroll event it
    // causes finds the distance at zero and keeps following.
    if (isAtEnd.current) box.current!.scrollTop = box.current!.scrollHeight;
  }, [text]);
  return (
    <div
      ref={box}
      onScroll={({ currentTarget }) => {
        // Coming back near the end resumes the following, but not once the text has stopped
        // growing.
        isAtEnd.current = isGrowing && distanceToBottomOf(currentTarget) <= REATTACH_DISTANCE;
      }}
      className="mt-1 mb-2 ml-3 max-h-[300px] overflow-y-auto border-l-2 pl-4 text-small break-words whitespace-pre-wrap text-text-secondary"
    >
      {text}
    </div>
  );
}
