/*
 * Renders the agent's side of one turn, followed by the typing indicator, a note if it was
 * stopped, and the files it made. Visible items are cut into runs of fixed length, and each run
 * draws its items, which pick a component by kind. What an item must know of its surroundings,
 * such as calls next to it or whether a later call follows, is computed at the top and passed down
 * as simple values. That lets the memoized runs and items skip rendering while other parts of a
 * long turn grow.
 */
import type { CoworkGoal, CoworkMessage } from '@shared/cowork/records';
import { trimmedText } from '@shared/cowork/text';
import type { Artifact } from '@window/services/artifacts';
import type { AssistantItem, ConversationTurn } from '@window/services/cowork/turns';
import { t } from '@window/services/i18n';
import { type LocalPathResolver, useRuns } from '@window/widgets/text';
import { memo } from 'react';
import { ArtifactCards } from '../../artifacts';
import { isTodoWriteToolName } from '../tools/names';
import { ToolCallGroup } from '../tools/ToolCallGroup';
import { AssistantMessageItem } from './AssistantMessageItem';
import { isMediaMarkerOnly, MediaImageInline } from './files/MediaImageInline';
import { VideoArtifactPathList } from './files/VideoArtifactPathList';
import { getItemId, isCall, isVisibleItem, useInPlace } from './items';
import { OrphanToolResult } from './OrphanToolResult';
import { SystemRow } from './system/SystemRow';
import { ThinkingBlock } from './ThinkingBlock';
import { TypingIndicator } from './TypingIndicator';

export interface PlanDecision {
  /** The answer whose plan waits for the user. */
  planConfirmationMessageId?: string;
  /**
   * Both handlers receive the id of the answer that holds the plan.
   */
  onConfirmPlan?(messageId: string): void;
  onAdjustPlan?(messageId: string): void;
}

export interface AssistantTurnBlockProps extends PlanDecision {
  turn: ConversationTurn;
  /** Those found in this turn. */
  artifacts?: readonly Artifact[];
  resolveLocalFilePath?: LocalPathResolver;
  /** The session's working directory. */
  localServiceDirectory?: string;
  /**
   * Handed on only to answers after the last call, once the turn has ended.
   */
  onForkMessage?(message: CoworkMessage): void;
  /** The session's goal, if this turn has reached it. */
  completedGoal?: CoworkGoal;
  showTypingIndicator?: boolean;
  /** Off while the turn still goes on. */
  showCopyButtons?: boolean;
}

/**
 * A default written as [] would be a new array per render and would defeat the memo of each run.
 */
const NO_ARTIFACTS: readonly Artifact[] = [];

/** The agent's side of a turn. */
export const AssistantTurnBlock = memo(function AssistantTurnBlock({
  turn,
  artifacts = NO_ARTIFACTS,
  showTypingIndicator = false,
  showCopyButtons = true,
  localServiceDirectory,
  completedGoal,
  ...answerProps
}: AssistantTurnBlockProps) {
  // RUN_LENGTH is declared further down, which works because it is read at render time, after the
  // module has loaded.
  const { items, firstRun } = useInPlace(turn.assistantItems.filter(isVisibleItem), RUN_LENGTH);
  const runs = useRuns(items, RUN_LENGTH);
  const newestTodoList = items.findLast(isTodoList);
  // Without a call findLastIndex gives -1, so this is 0 and every answer counts as one of the
  // last.
  const afterLastCall = items.findLastIndex(isCall) + 1;
  return (
    <>
      {runs.map((run, index) => {
        // Run 1 starts at 32, so its outer neighbours are items 31 and 64. For the first run the
        // index is -1, which reads undefined and so counts as no call.
        const start = index * RUN_LENGTH;
        // The key subtracts firstRun, so a run keeps its key if both its index and firstRun grow
        // by one. The start of the last answers is clamped to the run: with afterLastCall at 40,
        // run 0 gets 32 and so has none, run 1 gets 8, and run 2 gets 0, which means all of its
        // items.
        return (
          <ItemRun
            // biome-ignore lint/suspicious/noArrayIndexKey: items never leave their run
            key={index - firstRun}
            items={run}
            followsCall={isCall(items[start - 1])}
            isFollowedByCall={isCall(items[start + RUN_LENGTH])}
            lastAnswersFrom={Math.min(RUN_LENGTH, Math.max(0, afterLastCall - start))}
            newestTodoListId={newestTodoList && getItemId(newestTodoList)}
            isTurnOpen={!showCopyButtons}
            completedGoal={index === runs.length - 1 ? completedGoal : undefined}
            artifacts={artifacts}
            {...answerProps}
          />
        );
      })}
      {showTypingIndicator && <TypingIndicator />}
      {isStopped(turn.assistantItems.at(-1)) && <p className="py-1 text-small text-text-muted">{t('coworkStopped')}</p>}
      {artifacts.length > 0 && (
        <>
          <VideoArtifactPathList artifacts={artifacts} />
          <ArtifactCards key={turn.id} artifacts={artifacts} localServiceDirectory={localServiceDirectory} />
        </>
      )}
    </>
  );
});

/**
 * Accepts undefined, because the item list can have gaps.
 */
const isTodoList = (item: AssistantItem | undefined) =>
  item?.type === 'tool_group' && isTodoWriteToolName(trimmedText(item.group.toolUse.metadata?.toolName));

/**
 * For a call with a result the result's metadata decides, and the call's own is read only without
 * one. Nothing but a real true counts as stopped.
 */
const isStopped = (last: AssistantItem | undefined) =>
  !!last &&
  (last.type === 'tool_group' ? (last.group.toolResult ?? last.group.toolUse) : last.message).metadata?.isStopped ===
    true;

/** Items are rendered in runs of this length, so a new word in a long turn re-renders only the last run. */
const RUN_LENGTH = 32;

interface ItemRunProps extends PlanDecision {
  /**
   * An undefined entry renders nothing but keeps its index, so the positions of the others still
   * hold.
   */
  items: readonly (AssistantItem | undefined)[];
  /**
   * Tells of the item just before this run, which the run itself cannot see.
   */
  followsCall: boolean;
  /**
   * The same for the item just after the run.
   */
  isFollowedByCall: boolean;
  /** Index of the first answer that is followed only by answers. */
  lastAnswersFrom: number;
  newestTodoListId?: string;
  /**
   * While set, calls without a full result show as running, and answers offer no actions yet.
   */
  isTurnOpen: boolean;
  artifacts: readonly Artifact[];
  resolveLocalFilePath?: LocalPathResolver;
  onForkMessage?(message: CoworkMessage): void;
  /** Shown at the last item. */
  completedGoal?: CoworkGoal;
}

/**
 * Inside the run the neighbours are looked up directly, and only the first and the last index use
 * the two flags from outside. So a sequence of calls that crosses from item 31 to 32 is still
 * drawn as one.
 */
const ItemRun = memo(function ItemRun({
  items,
  followsCall,
  isFollowedByCall,
  lastAnswersFrom,
  newestTodoListId,
  completedGoal,
  ...itemProps
}: ItemRunProps) {
  return (
    <div>
      {items.map(
        (item, index) =>
          item && (
            <Item
              key={getItemId(item)}
              item={item}
              isFirstInSequence={!(index > 0 ? isCall(items[index - 1]) : followsCall)}
              isLastInSequence={!(index < items.length - 1 ? isCall(items[index + 1]) : isFollowedByCall)}
              isLastAnswer={index >= lastAnswersFrom}
              isNewestTodoList={getItemId(item) === newestTodoListId}
              completedGoal={index === items.length - 1 ? completedGoal : undefined}
              {...itemProps}
            />
          ),
      )}
    </div>
  );
});

interface ItemProps extends PlanDecision {
  item: AssistantItem;
  isFirstInSequence: boolean;
  isLastInSequence: boolean;
  isTurnOpen: boolean;
  /**
   * True for an item with no call after it in the turn, even if more answers follow.
   */
  isLastAnswer: boolean;
  /**
   * Compared by id, so at most one list of the turn is marked as the newest.
   */
  isNewestTodoList: boolean;
  artifacts: readonly Artifact[];
  resolveLocalFilePath?: LocalPathResolver;
  onForkMessage?(message: CoworkMessage): void;
  completedGoal?: CoworkGoal;
}

/**
 * The wrapper puts the id on every kind of item, whichever component draws the content.
 */
const Item = memo(function Item(props: ItemProps) {
  return (
    <div data-message-id={getItemId(props.item)}>
      <ItemContent {...props} />
    </div>
  );
});

/**
 * The order of the checks matters: kinds with their own component leave first, and what remains is
 * treated as an answer.
 */
function ItemContent({
  item,
  isFirstInSequence,
  isLastInSequence,
  isTurnOpen,
  isLastAnswer,
  isNewestTodoList,
  artifacts,
  onForkMessage,
  completedGoal,
  ...answerProps
}: ItemProps) {
  if (item.type === 'tool_group') {
    const { toolResult } = item.group;
    // A partial result still counts as running. In a closed turn a call without a result does not,
    // so a stopped call does not seem to go on.
    const isRunning = isTurnOpen && (!toolResult || !!toolResult.metadata?.isStreaming);
    return (
      <ToolCallGroup
        group={item.group}
        isFirstInSequence={isFirstInSequence}
        isLastInSequence={isLastInSequence}
        isRunning={isRunning}
        isNewestTodoList={isNewestTodoList}
      />
    );
  }
  const { message } = item;
  if (item.type === 'tool_result') return <OrphanToolResult message={message} />;
  if (item.type === 'system') return <SystemRow message={message} />;
  // Thinking is marked in the metadata and not by the type, so it has to be sorted out before the
  // answer is drawn.
  if (message.metadata?.isThinking) return <ThinkingBlock message={message} />;

  const images = artifacts.filter(({ type, messageId }) => type === 'image' && messageId === message.id);
  // Both conditions are needed: a marker without a picture stays as text, and a text with other
  // words is not replaced.
  if (images.length > 0 && isMediaMarkerOnly(message.content)) return <MediaImageInline artifacts={images} />;
  // While the turn is open the row is reserved by isLastAnswer alone. Once it closes, buttons,
  // facts and goal fill that space.
  const isFinalAnswer = isLastAnswer && !isTurnOpen;
  return (
    <AssistantMessageItem
      message={message}
      hasActionRow={isLastAnswer}
      showCopyButton={isFinalAnswer}
      onFork={isFinalAnswer ? onForkMessage : undefined}
      turnMetadata={isFinalAnswer ? message.metadata : undefined}
      completedGoal={isFinalAnswer ? completedGoal : undefined}
      {...answerProps}
    />
  );
}
