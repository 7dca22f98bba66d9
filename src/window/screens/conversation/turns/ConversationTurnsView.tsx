/*
 * Lays out a conversation as a column of turns, each wrapped so that it can be left undrawn while
 * far from the reader. ConversationTurnsView works out what depends on a turn's position: whether
 * it is the last, is new, is still being answered or carries the completed goal. Turn is memoized
 * and draws the user message and the answer from these props. Arrays handed down should therefore
 * keep their identity between renders, which the shared empty constants and useArtifactsOf help
 * with.
 */
import type { CoworkGoal, CoworkMessage } from '@shared/cowork/records';
import type { SkillRecord } from '@shared/skills/records';
import type { Artifact } from '@window/services/artifacts';
import { type ConversationTurn, getTurnMessageIds } from '@window/services/cowork/turns';
import { keepIfSame } from '@window/widgets/text';
import { memo, type ReactNode, useEffect, useRef, useState } from 'react';
import { EarlierSpawnLinks } from '../../subagents/SpawnLinks';
import { AssistantTurnBlock, type AssistantTurnBlockProps } from '../assistant/AssistantTurnBlock';
import { isVisibleItem } from '../assistant/items';
import { getAssistantRailMessageId } from '../rail/items';
import { UserMessageItem } from '../user/UserMessageItem';
import { LazyRenderTurn } from './LazyRenderTurn';
import { TurnErrorBoundary } from './TurnErrorBoundary';
import { useTurnKeys } from './useTurnKeys';

/** These are drawn wherever the reader is. */
const ALWAYS_RENDERED_TURNS = 3;

/**
 * Shared defaults: a literal [] in the parameter list would be a new array at every render and
 * make each memoized Turn draw again.
 */
const NO_ARTIFACTS: readonly Artifact[] = [];
const NO_SKILLS: readonly SkillRecord[] = [];
const NO_CONTENT: ConversationTurn = { id: 'streaming-only', assistantItems: [] };

/**
 * The omitted props are worked out here for each turn; the remaining ones pass through from the
 * caller.
 */
type AnswerProps = Omit<
  AssistantTurnBlockProps,
  'turn' | 'completedGoal' | 'artifacts' | 'showTypingIndicator' | 'showCopyButtons'
>;

interface ConversationTurnsViewProps extends AnswerProps {
  turns: readonly ConversationTurn[];
  /** Index of a turn to be drawn in full wherever the reader is. */
  forcedTurn?: number;
  /** The session's goal, once it is complete. */
  completedGoal?: CoworkGoal;
  /** Draws all turns in full. */
  isWhole?: boolean;
  /** Whether the last of these turns is the last of all. */
  hasEnd?: boolean;
  /** The agent is still answering the last turn. */
  isStreaming?: boolean;
  /** The installed ones. */
  skills?: readonly SkillRecord[];
  /** Of the whole session. */
  artifacts?: readonly Artifact[];
  onReEdit?(message: CoworkMessage): void;
  className?: string;
}

/** A conversation as a column of turns. */
export function ConversationTurnsView({
  turns,
  forcedTurn,
  completedGoal,
  isWhole = false,
  hasEnd = true,
  isStreaming = false,
  skills = NO_SKILLS,
  artifacts = NO_ARTIFACTS,
  onReEdit,
  className,
  ...answerProps
}: ConversationTurnsViewProps) {
  const keys = useTurnKeys(turns);
  // With user messages at 100 and 200, a goal completed at 150 belongs to the first of the two
  // turns. If no user message is that early, no turn shows the goal.
  const goalTurn = completedGoal && findTurnAt(turns, completedGoal.completedAt ?? completedGoal.updatedAt);
  // Set at the first render and not updated, so the turn that was last on opening does not play
  // the entrance animation, while a later last turn does. If there were no turns at first, the
  // first to arrive counts as new.
  const [latestAtFirst] = useState(() => turns.at(-1)?.id);
  // Turns that join others appear where the user reads. If all are new, most of them are out of sight.
  const drawn = useRef<readonly string[]>([]);
  // The ref still holds the keys of the previous commit here. Going from [k1, k2] to [k0, k1, k2]
  // gives true; the first render compares with an empty list and gives false.
  const joinOthers = keys.some(key => drawn.current.includes(key));
  // Runs after every commit, hence no dependency list. Storing the keys during render, before the
  // comparison, would make them match themselves.
  useEffect(() => {
    drawn.current = keys;
  });
  // Has to stay below the hooks, which React needs in the same order at every render. While an
  // answer is streaming, an empty turn carries the typing indicator.
  if (turns.length === 0) {
    if (!isStreaming) return null;
    return (
      <div data-export-role="assistant-block" className={className}>
        <AssistantTurnBlock turn={NO_CONTENT} showTypingIndicator showCopyButtons={false} {...answerProps} />
      </div>
    );
  }
  return (
    <div className={className}>
      {turns.map((turn, index) => {
        // Without the end of the conversation no turn counts as last, so none is open or new, and
        // none is drawn for being among the final three.
        const isLast = hasEnd && index === turns.length - 1;
        return (
          <LazyRenderTurn
            key={keys[index]}
            turnId={turn.id}
            alwaysRender={isWhole || (hasEnd && index >= turns.length - ALWAYS_RENDERED_TURNS) || index === forcedTurn}
            isNearAtFirst={joinOthers}
            data-turn-index={index}
          >
            <Turn
              turn={turn}
              isNew={isLast && turn.id !== latestAtFirst}
              isOpen={isStreaming && isLast}
              completedGoal={turn === goalTurn ? completedGoal : undefined}
              skills={skills}
              artifacts={artifacts}
              onReEdit={onReEdit}
              {...answerProps}
            />
            {index === 0 && <EarlierSpawnLinks loadedFrom={getStartTime(turn)} />}
          </LazyRenderTurn>
        );
      })}
    </div>
  );
}

/** Returns the turn that was going on at a time. */
const findTurnAt = (turns: readonly ConversationTurn[], time: number) =>
  turns.findLast(({ userMessage }) => userMessage && userMessage.timestamp <= time);

interface TurnProps extends AnswerProps {
  turn: ConversationTurn;
  /** True for turns that arrived while the conversation was open. */
  isNew: boolean;
  /** The agent is still at it. */
  isOpen: boolean;
  completedGoal?: CoworkGoal;
  skills: readonly SkillRecord[];
  artifacts: readonly Artifact[];
  onReEdit?(message: CoworkMessage): void;
}

/**
 * completedGoal is not taken out by name: it travels inside answerProps to AssistantTurnBlock.
 */
const Turn = memo(function Turn({
  turn,
  isNew,
  isOpen,
  skills,
  artifacts,
  onReEdit,
  ...answerProps
}: TurnProps): ReactNode {
  const ownArtifacts = useArtifactsOf(turn, artifacts);
  // Items that are not visible do not end the waiting: the indicator stays until there is
  // something to see.
  const showTypingIndicator = isOpen && !turn.assistantItems.some(isVisibleItem);
  const railMessageId = getAssistantRailMessageId(turn);
  const entrance = isNew ? 'animate-rise' : undefined;
  // The answer block is left out while it would be empty, and its copy buttons wait until the turn
  // is closed.
  return (
    <TurnErrorBoundary turn={turn}>
      {turn.userMessage && (
        <div
          data-export-role="user-message"
          data-message-id={turn.userMessage.id}
          data-rail-message-id={turn.userMessage.id}
          className={entrance}
        >
          <UserMessageItem message={turn.userMessage} skills={skills} onReEdit={onReEdit} />
        </div>
      )}
      {(turn.assistantItems.length > 0 || showTypingIndicator) && (
        <div data-export-role="assistant-block" data-rail-message-id={railMessageId} className={entrance}>
          <AssistantTurnBlock
            turn={turn}
            artifacts={ownArtifacts}
            showTypingIndicator={showTypingIndicator}
            showCopyButtons={!isOpen}
            {...answerProps}
          />
        </div>
      )}
    </TurnErrorBoundary>
  );
});

function getStartTime({ userMessage, assistantItems: [first] }: ConversationTurn): number {
  // A turn may lack a user message; then its first answer item gives the time, a tool group
  // through the message of its call. A turn with neither gives 0.
  const message = userMessage ?? (first?.type === 'tool_group' ? first.group.toolUse : first?.message);
  return message?.timestamp ?? 0;
}

/**
 * Filtering makes a new array at each call, so the ref keeps the last one for keepIfSame to
 * compare with. The ref is created before the early return to keep the order of hooks.
 */
function useArtifactsOf(turn: ConversationTurn, artifacts: readonly Artifact[]): readonly Artifact[] {
  const previous = useRef(NO_ARTIFACTS);
  if (artifacts.length === 0) return NO_ARTIFACTS;
  const ids = getTurnMessageIds(turn);
  const own = artifacts.filter(({ messageId }) => ids.has(messageId));
  previous.current = keepIfSame(previous.current, own);
  return previous.current;
}
