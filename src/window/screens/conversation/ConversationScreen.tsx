/*
 * Renders the open session as a scrolling list of turns, surrounded by a rail, a line of activity,
 * actions for selected text and a side chat. The store supplies the session, and it is drawn only
 * if its id is the one asked for. One scroller element is shared by the hooks that follow the end
 * and load further pages, by the wrapper that keeps the place and by the rail, so they all act on
 * the same position. The rail can detach the view from the end, while the button, the handle and
 * the plan confirmation can lead back to it.
 */
import { CoworkGoalStatus } from '@shared/cowork/enums';
import type { CoworkMessage, CoworkSession } from '@shared/cowork/records';
import { coworkService } from '@window/services/cowork';
import { reachesEnd } from '@window/services/cowork/sessions/messageWindow';
import { useLanguage } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { classNames } from '@window/widgets';
import { type Ref, type RefObject, useCallback, useImperativeHandle, useMemo, useRef, useState } from 'react';
import type { ComposerHandle, SubmitPrompt } from '../composer';
import { LinkedSession } from '../subagents/SpawnLinks';
import { useSubagents } from '../subagents/useSubagents';
import { ActivityLine } from './activity/ActivityLine';
import { SelectedTextActions } from './excerpts/SelectedTextActions';
import { createAnswerResolver } from './localFilePath';
import { usePlanConfirmation } from './plan/usePlanConfirmation';
import { Rail } from './rail/Rail';
import type { RailPlace } from './rail/useRailNavigation';
import { KeepPlace } from './scrolling/KeepPlace';
import { ToEndButton } from './scrolling/ToEndButton';
import { useFollowEnd } from './scrolling/useFollowEnd';
import { useNextPages } from './scrolling/useNextPages';
import { SideChat } from './sideChat/SideChat';
import { ConversationTurnsView } from './turns/ConversationTurnsView';
import { useTurns } from './turns/useTurns';
import { handleReEdit } from './user/reEdit';

/** What the screens around the conversation may do to it. */
export interface ConversationHandle {
  /** Wherever the reader is. */
  showEnd(): void;
}

export interface ConversationScreenProps {
  sessionId: string;
  /** Sends the session's next turn. */
  onContinue: SubmitPrompt;
  /** Takes a sent message back, to be edited again. */
  composer?: RefObject<ComposerHandle | null>;
  ref?: Ref<ConversationHandle>;
}

/** The open session: everything that was said and done in it. */
export function ConversationScreen({ sessionId, ...props }: ConversationScreenProps) {
  const session = useAppSelector(({ cowork }) => cowork.currentSession);
  // The store may hold another session, or none; then nothing is drawn rather than the wrong
  // conversation. The hooks sit in Conversation, so they run only with a session that matches.
  return session?.id === sessionId ? <Conversation session={session} {...props} /> : null;
}

interface ConversationProps extends Omit<ConversationScreenProps, 'sessionId'> {
  session: CoworkSession;
}

function Conversation({ session, onContinue, composer, ref }: ConversationProps) {
  const { id, cwd, messages, messagesOffset, goal } = session;
  const isStreaming = useAppSelector(({ cowork }) => cowork.isStreaming);
  // Takes away editing a message again and quoting selected text. Forking stays available.
  const isRemoteManaged = useAppSelector(({ cowork }) => cowork.remoteManaged);
  const artifacts = useAppSelector(({ artifact }) => artifact.artifactsBySession[id]);
  // Serves as the key of the turns view, so a change of language mounts all turns anew, and their
  // texts are translated again even where they are memoised. State kept inside the turns is lost
  // with that.
  const language = useLanguage();
  const skills = useAppSelector(({ skill }) => skill.skills);
  // Memoised because both the turns and the side chat get it: it keeps its identity until the
  // working directory changes.
  const resolveLocalFilePath = useMemo(() => createAnswerResolver(cwd), [cwd]);

  const scroller = useRef<HTMLDivElement>(null);
  const end = useFollowEnd(scroller, session);
  const turns = useTurns(messages);
  // The rail sets it and the turns view reads it, so it is kept here, in their common parent. It
  // stays undefined until the rail forces a turn.
  const [forcedTurn, forceTurn] = useState<number>();
  // A ref and not state, so changing it draws nothing anew. Its value is read at the moment the
  // button to the end is clicked. It starts with no items and -1, which is no index of an item.
  const railPlace = useRef<RailPlace>({ railItemCount: 0, currentRailIndex: -1 });
  const nextPages = useNextPages(scroller, session);
  // The result is spread into the turns view as its last props, so its keys must be names of that
  // view's props, and they win over the same names given before.
  const planDecision = usePlanConfirmation(session, onContinue, end.showEnd);
  // Without a list of dependencies the handle is made again after each render, so the screens
  // around get the latest showEnd.
  useImperativeHandle(ref, () => ({ showEnd: end.showEnd }));

  // Called for its effects alone; nothing is returned to the drawing.
  useSubagents(id, isStreaming);

  const editAgain = useCallback(
    (message: CoworkMessage) => {
      // The composer is optional and its ref is empty while it is not mounted; the click then does
      // nothing.
      if (composer?.current) void handleReEdit(message, id, composer.current);
    },
    [composer, id],
  );
  const fork = useCallback(
    (message: CoworkMessage) => void coworkService.forkSession({ sessionId: id, forkedFromMessageId: message.id }),
    [id],
  );

  // The loaded messages can be a window that stops before the end of the session. A running answer
  // belongs after the last message, so the turns are told of streaming only if this holds too.
  const isAtEnd = reachesEnd(session);

  return (
    <div className="@container relative flex h-full flex-col">
      <div className="relative flex min-h-0 flex-1 flex-col">
        <div
          ref={scroller}
          data-conversation-scroller
          // Scroll anchoring is off, because its corrections would look like scrolling by the reader.
          className={classNames(
            'min-h-0 flex-1 overflow-x-hidden overflow-y-auto',
            end.isFollowing && '[overflow-anchor:none]',
          )}
          onWheel={end.onWheel}
          onScroll={({ currentTarget }) => {
            end.onScroll(currentTarget);
            nextPages.onScroll(currentTarget);
          }}
        >
          {/* As wide as the place of the composer, whether or not there is a scroll bar. */}
          <div className="ml-[max(0px,calc(50cqw-404px))] w-[min(808px,100cqw)] px-6 pb-4">
            <KeepPlace scroller={scroller} messagesOffset={messagesOffset} messageCount={messages.length}>
              <LinkedSession value={id}>
                <ConversationTurnsView
                  key={language}
                  turns={turns}
                  forcedTurn={forcedTurn}
                  hasEnd={isAtEnd}
                  isStreaming={isStreaming && isAtEnd}
                  skills={skills}
                  artifacts={artifacts}
                  resolveLocalFilePath={resolveLocalFilePath}
                  localServiceDirectory={cwd}
                  completedGoal={goal?.status === CoworkGoalStatus.Complete ? goal : undefined}
                  onReEdit={composer && !isRemoteManaged ? editAgain : undefined}
                  onForkMessage={fork}
                  {...planDecision}
                />
              </LinkedSession>
            </KeepPlace>
          </div>
          {!end.isFollowing && (
            <ToEndButton hasNews={end.hasNews} onClick={() => end.scrollToBottom(railPlace.current)} />
          )}
        </div>
        <Rail
          scroller={scroller}
          session={session}
          turns={turns}
          place={railPlace}
          forceTurn={forceTurn}
          onLeaveEnd={end.detach}
        />
      </div>
      <ActivityLine session={session} />
      <SelectedTextActions sessionId={id} scroller={scroller} canQuote={!isRemoteManaged} />
      <SideChat session={session} resolveLocalFilePath={resolveLocalFilePath} />
    </div>
  );
}
