/*
 * Draws the conversation of a single helper below a header with the way back, its summary and its
 * state. The messages come from `useSubagentHistory`, pass through `withTask`, which may put the
 * task in their place, and become turns in `useTurns`. Scrolling is handled beside this path: each
 * scroll event notes whether the reader is near the end, and an effect after a change in the
 * number of messages moves to the end if so.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import type { SubagentRun } from '@shared/cowork/subagents';
import { t } from '@window/services/i18n';
import { IconButton } from '@window/widgets';
import { ArrowLeft } from 'lucide-react';
import { useEffect, useMemo, useRef } from 'react';
import { ConversationTurnsView } from '../conversation/turns/ConversationTurnsView';
import { useTurns } from '../conversation/turns/useTurns';
import { getSubagentStatusLabel, SubagentStatusDot } from './SubagentStatusDot';
import { SubagentSummary } from './SubagentSummary';
import { useSubagentHistory } from './useSubagentHistory';

interface SubagentDetailContentProps {
  subagent: SubagentRun;
  onBack(): void;
}

/** Within this distance of the end the reader follows what the helper does. */
const NEAR_END_PX = 80;

/** What a helper was told and has done, to be read only. */
export function SubagentDetailContent({ subagent, onBack }: SubagentDetailContentProps) {
  const { status } = subagent;
  const { messages, isLoading } = useSubagentHistory(subagent);
  // `withTask` can build a new array, so without the memo `useTurns` would get a different one at
  // each render, even with nothing changed.
  const turns = useTurns(useMemo(() => withTask(messages, subagent), [messages, subagent]));
  const scroller = useRef<HTMLDivElement>(null);
  // Begins as true, so that the view goes to the end before the reader has scrolled. As a ref it
  // changes with each scroll event without a new render.
  const isNearEnd = useRef(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only more messages move the reader
  useEffect(() => {
    // While the loading text is shown there is no scroller, hence the optional call.
    if (isNearEnd.current) scroller.current?.scrollTo(0, scroller.current.scrollHeight);
  }, [messages.length]);
  return (
    <div className="flex h-full flex-col">
      <header className="flex shrink-0 items-center gap-2 border-b px-2 py-2">
        <IconButton label={t('back')} size="small" onClick={onBack}>
          <ArrowLeft size={16} />
        </IconButton>
        <SubagentSummary subagent={subagent} />
        <span className="flex shrink-0 items-center gap-1.5 rounded-full bg-surface-hover px-2.5 py-0.5 text-small">
          <SubagentStatusDot status={status} />
          {getSubagentStatusLabel(status)}
        </span>
      </header>
      {isLoading ? (
        <p className="flex flex-1 items-center justify-center text-text-muted">{t('loading')}</p>
      ) : (
        <div
          ref={scroller}
          data-conversation-scroller
          onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
            // With a height of 1000 and 400 of it visible, a `scrollTop` of 530 leaves 70 below
            // and the reader follows. At 520 the rest is 80, which is not less than the limit, so
            // the reader stays put.
            isNearEnd.current = scrollHeight - scrollTop - clientHeight < NEAR_END_PX;
          }}
          className="@container min-h-0 flex-1 overflow-x-hidden overflow-y-auto px-4 py-3"
        >
          <ConversationTurnsView turns={turns} isStreaming={status === 'running'} />
        </div>
      )}
    </div>
  );
}

/** Until the helper has a history, its task stands for it. */
function withTask(messages: CoworkMessage[], { task, createdAt }: SubagentRun): CoworkMessage[] {
  if (messages.length > 0 || !task?.trim()) return messages;
  // The fixed id cannot clash, since this is the sole message in the list. It takes the time at
  // which the helper was created.
  return [{ id: 'synthetic-task', type: 'user', content: task, timestamp: createdAt }];
}
