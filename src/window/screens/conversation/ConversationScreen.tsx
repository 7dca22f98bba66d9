import type { CoworkSession } from '@shared/cowork/records';
import { addAgentFiles } from '@window/services/artifacts';
import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { classNames } from '@window/widgets';
import { createDirectoryResolver } from '@window/widgets/text';
import { ArrowDown } from 'lucide-react';
import { useEffect, useMemo, useRef } from 'react';
import type { SubmitPrompt } from '../composer';
import { ActivityLine } from './activity/ActivityLine';
import { usePlanConfirmation } from './plan/usePlanConfirmation';
import { KeepPlace } from './scrolling/KeepPlace';
import { useFollowEnd } from './scrolling/useFollowEnd';
import { useOlderMessages } from './scrolling/useOlderMessages';
import { ConversationTurnsView } from './turns/ConversationTurnsView';

export interface ConversationScreenProps {
  sessionId: string;
  /** Sends the session's next turn. */
  onContinue: SubmitPrompt;
}

/** The open session: everything that was said and done in it. */
export function ConversationScreen({ sessionId, onContinue }: ConversationScreenProps) {
  const session = useAppSelector(({ cowork }) => cowork.currentSession);
  return session?.id === sessionId ? <Conversation session={session} onContinue={onContinue} /> : null;
}

function Conversation({ session, onContinue }: { session: CoworkSession; onContinue: SubmitPrompt }) {
  const { id, cwd, messages, messagesOffset } = session;
  const isStreaming = useAppSelector(({ cowork }) => cowork.isStreaming);
  const artifacts = useAppSelector(({ artifact }) => artifact.artifactsBySession[id]);
  const skills = useAppSelector(({ skill }) => skill.skills);
  const resolveLocalFilePath = useMemo(() => createDirectoryResolver(cwd), [cwd]);
  const planDecision = usePlanConfirmation(session, onContinue);

  const scroller = useRef<HTMLDivElement>(null);
  const end = useFollowEnd(scroller, id);
  const older = useOlderMessages(scroller, session);

  const latestSession = useRef(session);
  latestSession.current = session;
  useEffect(() => {
    if (!isStreaming) addAgentFiles(latestSession.current);
  }, [isStreaming]);

  return (
    <div className="flex h-full flex-col">
      <div className="relative min-h-0 flex-1">
        <div
          ref={scroller}
          data-conversation-scroller
          className="h-full overflow-x-hidden overflow-y-auto"
          onWheel={end.onWheel}
          onScroll={({ currentTarget }) => {
            end.onScroll(currentTarget);
            older.onScroll(currentTarget);
          }}
        >
          <KeepPlace scroller={scroller} messagesOffset={messagesOffset}>
            <ConversationTurnsView
              className="mx-auto max-w-[808px] px-6 pb-4"
              messages={messages}
              isStreaming={isStreaming}
              skills={skills}
              artifacts={artifacts}
              resolveLocalFilePath={resolveLocalFilePath}
              {...planDecision}
            />
          </KeepPlace>
        </div>
        {!end.isFollowing && (
          <button
            type="button"
            title={t('coworkScrollToBottom')}
            aria-label={t(end.hasNews ? 'coworkNewContent' : 'coworkScrollToBottom')}
            onClick={end.scrollToBottom}
            className="absolute bottom-3 left-1/2 flex size-9 -translate-x-1/2 animate-appear items-center justify-center rounded-full bg-surface-raised text-text-secondary shadow-floating hover:text-foreground"
          >
            <ArrowDown aria-hidden="true" className="size-4.5" />
            <span
              className={classNames(
                'absolute top-0 right-0 size-2.5 rounded-full bg-primary transition-opacity',
                !end.hasNews && 'opacity-0',
              )}
            />
          </button>
        )}
      </div>
      <ActivityLine session={session} />
    </div>
  );
}
