/*
 * Reads questions out of tool input whose shape nothing guarantees. questionsOf yields the raw
 * list, or an empty one. readQuestion and readOption check an entry and return a list of one or
 * none, which flatMap joins, so a bad entry drops out without touching its neighbours.
 * asksSeveralQuestions counts the raw list and readQuestions returns the checked one, so their
 * numbers can differ.
 */
import { ASK_USER_QUESTION_TOOL_NAME } from '@shared/cowork/constants';
import type { CoworkPermissionRequest } from '@shared/cowork/records';
import { isRecord } from '@shared/json';

export interface PermissionQuestionOption {
  label: string;
  description?: string;
}

export interface PermissionQuestion {
  question: string;
  /** A word or two in front of the question. */
  header?: string;
  title?: string;
  subtitle?: string;
  options: PermissionQuestionOption[];
  multiSelect: boolean;
}

type Asked = Pick<CoworkPermissionRequest, 'toolName' | 'toolInput'>;

export const isQuestionRequest = ({ toolName }: Pick<Asked, 'toolName'>) => toolName === ASK_USER_QUESTION_TOOL_NAME;

/** Also counts questions that cannot be read. */
export const asksSeveralQuestions = (request: Asked): boolean =>
  isQuestionRequest(request) && questionsOf(request.toolInput).length > 1;

/** Leaves out malformed questions, since the model wrote them. */
export function readQuestions(request: Asked): PermissionQuestion[] {
  return isQuestionRequest(request) ? questionsOf(request.toolInput).flatMap(readQuestion) : [];
}

const questionsOf = (toolInput: unknown): unknown[] =>
  isRecord(toolInput) && Array.isArray(toolInput.questions) ? toolInput.questions : [];

/**
 * A header of 3 becomes undefined, and the question around it stays usable.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined);

function readQuestion(entry: unknown): PermissionQuestion[] {
  if (!isRecord(entry) || typeof entry.question !== 'string') return [];
  const options = Array.isArray(entry.options) ? entry.options.flatMap(readOption) : [];
  // Without a readable option there is nothing to choose, so the question goes even if its text is
  // fine.
  if (options.length === 0) return [];
  const { question, header, title, subtitle, multiSelect } = entry;
  return [
    {
      question,
      options,
      multiSelect: !!multiSelect,
      header: textOf(header),
      title: textOf(title),
      subtitle: textOf(subtitle),
    },
  ];
}

function readOption(entry: unknown): PermissionQuestionOption[] {
  if (!isRecord(entry) || typeof entry.label !== 'string') return [];
  return [{ label: entry.label, description: textOf(entry.description) }];
}
