/*
 * Renders one tool call of a conversation as a row that can be unfolded. `readCall` first turns
 * the loosely typed messages into a `ToolCall`, and the row, its details, its summary and the
 * analytics report all work from that one reading. The open state is the component's own, whereas
 * whether the call is running comes from the parent. While a call runs folded, the end of its
 * output appears below the row.
 */
import { trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import { NO_ANSWER } from '@shared/runtime';
import { getLengthBucket } from '@window/services/analytics';
import { normalizeToolName, type ToolGroupItem } from '@window/services/cowork/turns';
import { t } from '@window/services/i18n';
import { store } from '@window/state/store';
import { ChevronRightIcon, classNames } from '@window/widgets';
import { reportConversationBlockAction } from '@window/widgets/text';
import { memo, useMemo, useState } from 'react';
import { SpawnLink } from '../../subagents/SpawnLinks';
import { type EditDiff, extractDiffFromToolInput } from './editDiffs';
import { getToolInputSummary } from './inputSummary';
import { truncatePreview } from './inputText';
import { getToolDisplayName, isBashTool, isQuestionTool, isSpawnTool, isTodoWriteToolName } from './names';
import { RunningOutput } from './RunningOutput';
import {
  getToolResultCollapsedDisplay,
  getToolResultLineCount,
  getToolResultLineCountSummary,
  getToolResultRawText,
  type ToolResultCollapsedDisplay,
} from './result';
import { ToolDetails } from './ToolDetails';
import { parseTodoWriteItems, type TodoWriteItem } from './todoList';

interface ToolCallGroupProps {
  group: ToolGroupItem;
  /** Calls in a row are joined by a line. */
  isFirstInSequence: boolean;
  isLastInSequence: boolean;
  isRunning: boolean;
  /** Only the newest to-do list of a turn is open at first. */
  isNewestTodoList: boolean;
}

/** What is known of a call besides its messages. */
export interface ToolCall {
  /**
   * Undefined if the stored name is not a string. The helpers that take a name are called with it
   * all the same.
   */
  toolName?: string;
  input?: Record<string, unknown>;
  /**
   * Null for tools that don't write to-do lists.
   */
  todos?: TodoWriteItem[] | null;
  diffs?: EditDiff[] | null;
  result: ToolResultCollapsedDisplay;
  /** The result's text. Of a large result this is all of it, although only a part is shown. */
  fullText: string;
  isError: boolean;
  /** A question to which the user gave no answer. */
  isUnanswered: boolean;
}

/**
 * Stands in until a result arrives. Its empty text gives no summary, and `RunningOutput` renders
 * nothing for it.
 */
const NO_RESULT: ToolResultCollapsedDisplay = {
  hasText: false,
  text: '',
  lineCount: 0,
  isLarge: false,
  sizeLabel: null,
};

/** One tool call: a line with what it does, which unfolds to show input and result. */
export const ToolCallGroup = memo(function ToolCallGroup({
  group,
  isFirstInSequence,
  isLastInSequence,
  isRunning,
  isNewestTodoList,
}: ToolCallGroupProps) {
  // Read again when `group` is another object. A group changed in place would go on showing its
  // old state, and `memo` would skip the render as well.
  const call = useMemo(() => readCall(group), [group]);
  const { toolName, input, todos, result, isError } = call;
  // Undefined until the user clicks. Up to then the row follows its props, so a to-do list folds
  // by itself once a newer one appears. After a click the user's choice holds.
  const [choice, setChoice] = useState<boolean>();
  const isExpanded = choice ?? (isNewestTodoList && !!todos && !isError);
  const summary = getToolInputSummary(toolName, input);

  const toggle = () => {
    // Reports the state the row is about to take, so it gets the same negated value as the setter.
    reportToggle(call, group, !isExpanded);
    setChoice(!isExpanded);
  };

  // Rows out of view are skipped by the browser through `content-visibility`. Until a row has been
  // rendered once, 28px counts as its height, which keeps the scroll bar roughly right in long
  // conversations. While a call is running, its mark shows that even if an error is already known.
  return (
    <div className="relative py-0.5 pl-4 [contain-intrinsic-size:auto_28px] [content-visibility:auto]">
      <Mark state={isRunning ? 'running' : isError ? 'failed' : 'done'} />
      {!isFirstInSequence && <span className="absolute top-0 left-[6px] h-2 w-px bg-border" />}
      {!isLastInSequence && <span className="absolute top-6 bottom-0 left-[6px] w-px bg-border" />}
      <button
        type="button"
        aria-expanded={isExpanded}
        onClick={toggle}
        className="group/row flex h-7 w-full items-center gap-2 rounded-md px-1.5 text-left text-small hover:bg-surface-hover"
      >
        <span className="shrink-0 font-medium text-text-secondary">{getToolDisplayName(toolName)}</span>
        <span className="min-w-2/5 flex-1 truncate font-mono text-text-muted">{summary}</span>
        <span className={classNames('truncate', isError ? 'text-danger' : 'text-text-muted')}>
          {!isRunning && getResultSummary(call)}
        </span>
        <ChevronRightIcon
          className={classNames('size-3.5 shrink-0 text-text-muted transition-transform', isExpanded && 'rotate-90')}
        />
      </button>
      {isExpanded ? (
        <ToolDetails call={call} isRunning={isRunning} />
      ) : (
        isRunning && <RunningOutput text={result.text} />
      )}
      {isSpawnTool(toolName) && (
        <SpawnLink toolCallId={trimmedText(group.toolUse.metadata?.toolUseId)} isAnswered={!!group.toolResult} />
      )}
    </div>
  );
});

function Mark({ state }: { state: 'running' | 'done' | 'failed' }) {
  return (
    <span className="absolute top-[11px] left-[1px] flex size-[11px] items-center justify-center">
      {state === 'running' ? (
        <span className="size-[11px] animate-spin rounded-full border-[1.5px] border-primary border-t-transparent" />
      ) : (
        <span
          className={classNames('size-[7px] rounded-full', state === 'failed' ? 'bg-danger' : 'bg-text-muted/60')}
        />
      )}
    </span>
  );
}

/**
 * Gathers what the row needs from the pair of messages. The result is optional, and without one
 * the call counts as neither failed nor unanswered.
 */
function readCall({ toolUse, toolResult }: ToolGroupItem): ToolCall {
  const metadata = toolUse.metadata ?? {};
  // Stored by other programs too, so both may have any shape.
  const toolName = typeof metadata.toolName === 'string' ? metadata.toolName : undefined;
  const input = isRecord(metadata.toolInput) ? metadata.toolInput : undefined;
  // Comes before the object below because `fullText` and `isUnanswered` depend on it. The raw text
  // is fetched again just for a large result, as otherwise the display text is already complete.
  const result = toolResult ? getToolResultCollapsedDisplay(toolResult) : NO_RESULT;
  return {
    toolName,
    input,
    todos: isTodoWriteToolName(toolName) ? parseTodoWriteItems(input) : null,
    diffs: extractDiffFromToolInput(toolName, input),
    result,
    fullText: toolResult && result.isLarge ? getToolResultRawText(toolResult) : result.text,
    isError: !!(toolResult?.metadata?.isError || toolResult?.metadata?.error),
    isUnanswered: isQuestionTool(toolName) && result.text.startsWith(NO_ANSWER),
  };
}

/**
 * Picks the short text at the end of the row, and the order of the tests matters. An unanswered
 * question also has result text, so it must be caught before the general cases, which would show a
 * size or a line count.
 */
function getResultSummary({ toolName = '', result, isUnanswered }: ToolCall): string | undefined {
  if (!result.hasText) return undefined;
  if (isUnanswered) return t('coworkQuestionNotAnswered');
  // Here the text itself is shown, on one line: a result of "a", a line break and "b" becomes "a
  // b". A result of nothing but white space falls through to the size or line count.
  if (normalizeToolName(toolName) === 'cron' && result.text.trim()) {
    return truncatePreview(result.text.trim().replace(/\s+/g, ' '));
  }
  // A size label takes precedence over the number of lines.
  if (result.sizeLabel) return t('coworkToolResultLarge', { size: result.sizeLabel });
  return getToolResultLineCountSummary(result.lineCount);
}

/**
 * Sends lengths, counts and flags about the call, but neither its input nor its result text. The
 * length bucket is taken from `fullText`, while the line count is taken from the displayed text,
 * so for a large result the two may describe different amounts. The streaming flag is read from
 * the store at the moment of the click, so the row needs no subscription to it.
 */
function reportToggle(call: ToolCall, group: ToolGroupItem, isExpanded: boolean): void {
  const { toolName, result, fullText, diffs, isError } = call;
  reportConversationBlockAction(isExpanded ? 'tool_expand' : 'tool_collapse', 'tool', {
    toolName,
    displayToolName: getToolDisplayName(toolName),
    hasResult: !!group.toolResult,
    hasResultText: result.hasText,
    isError,
    isStreaming: store.getState().cowork.isStreaming,
    resultLengthBucket: getLengthBucket(fullText.length),
    resultLineCount: getToolResultLineCount(result.text),
    isBashTool: isBashTool(toolName),
    isTodoWriteTool: isTodoWriteToolName(toolName),
    isEditWithDiff: !!diffs,
  });
}
