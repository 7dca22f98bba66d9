/*
 * Renders one answer: its text, a proposed plan if it contains one, a reached goal, and a row with
 * actions and facts. The content is split into visible text and plan, and display and copy both
 * use these two parts, so what is copied matches what is read. The parent decides through props
 * whether the row exists and whether it is filled. Model, tokens and time are worked out from the
 * metadata and the list of available models.
 */
import type { CoworkGoal, CoworkMessage, CoworkMessageMetadata } from '@shared/cowork/records';
import { trimmedText } from '@shared/cowork/text';
import { describeGoalCost } from '@window/services/cowork/goals';
import { t } from '@window/services/i18n';
import { toOpenClawModelRef } from '@window/services/models/model';
import { formatTokenCount } from '@window/services/tokenCount';
import { useAppSelector } from '@window/state/store';
import { GoalIcon, IconButton, ignoringDoubleClick } from '@window/widgets';
import { type LocalPathResolver, MarkdownContent, MessageCopyButton } from '@window/widgets/text';
import { Split } from 'lucide-react';
import { reportConversationMessageAction } from '../analytics';
import { formatMessageDateTime } from '../format';
import { ProposedPlan } from '../plan/ProposedPlan';
import { parseProposedPlanBlock } from '../plan/proposedPlan';
import type { PlanDecision } from './AssistantTurnBlock';

interface AssistantMessageItemProps extends PlanDecision {
  message: CoworkMessage;
  resolveLocalFilePath?: LocalPathResolver;
  /** Its space is reserved from the start, so nothing moves when the turn ends. */
  hasActionRow: boolean;
  /**
   * When off, the row keeps its height but holds neither buttons nor facts.
   */
  showCopyButton: boolean;
  /**
   * Without it there is no fork button.
   */
  onFork?(message: CoworkMessage): void;
  /** What is known of the turn that ends with this answer. */
  turnMetadata?: CoworkMessageMetadata;
  /** The goal that this answer has reached. */
  completedGoal?: CoworkGoal;
}

export function AssistantMessageItem({
  message,
  resolveLocalFilePath,
  hasActionRow,
  showCopyButton,
  onFork,
  turnMetadata,
  completedGoal,
  planConfirmationMessageId,
  onConfirmPlan,
  onAdjustPlan,
}: AssistantMessageItemProps) {
  // Either part can be empty, and an empty one is neither rendered nor copied. With both present,
  // the copy joins them by a blank line.
  const { visibleText, planText } = parseProposedPlanBlock(message.content);
  // Shared by text and plan, so both resolve paths alike and both know whether the answer is still
  // being written.
  const text = { resolveLocalFilePath, isGrowing: !!message.metadata?.isStreaming };
  // Only the answer with this id gets the plan handlers. A plan in another answer is shown without
  // them.
  const isAwaiting = planConfirmationMessageId === message.id;
  return (
    <div data-cowork-assistant-message-id={message.id} className="group/answer py-1.5">
      {visibleText && <MarkdownContent content={visibleText} showRevealInFolderAction {...text} />}
      {planText && (
        <ProposedPlan
          text={planText}
          {...text}
          onConfirm={isAwaiting && onConfirmPlan ? () => onConfirmPlan(message.id) : undefined}
          onAdjust={isAwaiting && onAdjustPlan ? () => onAdjustPlan(message.id) : undefined}
        />
      )}
      {completedGoal && <GoalReached goal={completedGoal} />}
      {hasActionRow && (
        <div className="mt-1 -ml-1.5 flex h-7 items-center gap-0.5 opacity-0 transition-opacity group-focus-within/answer:opacity-100 group-hover/answer:opacity-100">
          {showCopyButton && (
            <>
              <MessageCopyButton
                content={[visibleText, planText].filter(Boolean).join('\n\n')}
                onCopy={result => reportConversationMessageAction(message, 'copy', { result })}
              />
              {onFork && (
                <IconButton
                  label={t('coworkForkMessage')}
                  size="small"
                  onClick={ignoringDoubleClick(() => onFork(message))}
                >
                  <Split aria-hidden="true" className="size-3.5" />
                </IconButton>
              )}
              <TurnFacts metadata={turnMetadata} timestamp={message.timestamp} />
            </>
          )}
        </div>
      )}
    </div>
  );
}

/**
 * The cost parts follow the label in one list, so with no parts no separator appears.
 */
function GoalReached({ goal }: { goal: CoworkGoal }) {
  return (
    <p className="mt-3 flex items-center gap-2 text-small text-success">
      <GoalIcon className="size-4 shrink-0" />
      {[t('coworkGoalReached'), ...describeGoalCost(goal)].join(' · ')}
    </p>
  );
}

/** With which model, for how many tokens, when. */
function TurnFacts({ metadata = {}, timestamp }: { metadata?: CoworkMessageMetadata; timestamp: number }) {
  const { modelName, usage } = metadata;
  const reference = trimmedText(metadata.model); // stored metadata can have any shape
  // Returns an object from the store itself, so the component renders again only if that entry
  // changes. A model that is no longer available gives undefined.
  const model = useAppSelector(({ model }) =>
    model.availableModels.find(available => toOpenClawModelRef(available) === reference),
  );
  // A missing count is taken as 0, so 1500 input tokens alone give 1500. A sum of 0 drops the fact
  // below.
  const tokens = (usage?.inputTokens ?? 0) + (usage?.outputTokens ?? 0);
  // The name comes from the metadata, else from the matching available model, else from the
  // reference after its first slash: "elsewhere/lab/m-2" gives "lab/m-2". Without a slash, indexOf
  // gives -1, the slice starts at 0 and the reference stays whole.
  const facts = [
    modelName || model?.name || reference.slice(reference.indexOf('/') + 1),
    tokens > 0 && `${formatTokenCount(tokens)} tokens`,
    formatMessageDateTime(timestamp),
  ];
  // Empty names and the false of a missing token count are removed before joining, so no separator
  // stands alone.
  return <span className="ml-1.5 truncate text-small text-text-muted">{facts.filter(Boolean).join(' · ')}</span>;
}
