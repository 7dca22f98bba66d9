/*
 * Looks for a short text in the request, from the first record among its questions through the
 * command to the input as JSON, and settles for the tool name when that cannot be written.
 */
import type { CoworkPermissionRequest } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import { isRecord, recordOf } from '@shared/json';
import { isQuestionRequest } from './questions';

/** What a request is about, in one line. */
export function getPermissionPreviewText({
  toolName,
  toolInput,
}: Pick<CoworkPermissionRequest, 'toolName' | 'toolInput'>): string {
  const { questions, command } = recordOf(toolInput);
  // Options are not checked here, so an unusable question still gives its text.
  const first = isQuestionRequest({ toolName }) && Array.isArray(questions) ? questions.find(isRecord) : undefined;
  if (typeof first?.question === 'string') return first.question;
  if (hasText(command)) return command.trim();
  try {
    return JSON.stringify(toolInput ?? {});
  } catch {
    return toolName;
  }
}
