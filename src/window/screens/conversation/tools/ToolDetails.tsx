import { t } from '@window/services/i18n';
import { classNames } from '@window/widgets';
import { MessageCopyButton } from '@window/widgets/text';
import { EditDiffView } from './EditDiffView';
import { isBashTool, isQuestionTool } from './names';
import { RawInput } from './RawInput';
import { TodoWriteInputView } from './TodoWriteInputView';
import type { ToolCall } from './ToolCallGroup';

/** What a call was given, and what came of it. */
export function ToolDetails({ call, isRunning }: { call: ToolCall; isRunning: boolean }) {
  const { toolName, input = {}, todos, diffs, result, fullText, isError, isUnanswered } = call;
  if (todos && !isError) return <TodoWriteInputView items={todos} />;
  // Diffs receive the result text themselves, so the result block is left out beside them unless
  // the call failed. An empty diffs array is truthy as well: it would leave out both the raw input
  // and a successful result.
  return (
    <div className="mx-1.5 mt-1 mb-2 overflow-hidden rounded-lg border bg-surface">
      {diffs
        ? diffs.map((diff, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a call never changes
            <EditDiffView key={index} diff={diff} result={result.text} />
          ))
        : // An answer repeats its question.
          !(isQuestionTool(toolName) && result.hasText && !isError && !isUnanswered) && (
            <RawInput input={input} isCommand={isBashTool(toolName)} />
          )}
      {result.hasText && !(diffs && !isError) && (
        <div className="group/result relative not-first:border-t">
          {/* While a command runs, its newest output stays in view. */}
          <div
            className={classNames(
              'flex max-h-80 overflow-auto p-3',
              isRunning ? 'flex-col-reverse overscroll-contain' : 'flex-col',
            )}
          >
            <pre
              className={classNames(
                'font-mono text-small break-words whitespace-pre-wrap',
                isError ? 'text-danger' : 'text-text-secondary',
              )}
            >
              {result.text}
            </pre>
          </div>
          {result.sizeLabel && (
            <div className="border-t px-3 py-1.5 text-small text-text-muted">
              {t('coworkToolResultPreview', { size: result.sizeLabel })}
            </div>
          )}
          <div className="absolute top-1 right-1 rounded-md bg-surface opacity-0 transition-opacity group-focus-within/result:opacity-100 group-hover/result:opacity-100">
            <MessageCopyButton content={fullText} />
          </div>
        </div>
      )}
    </div>
  );
}
