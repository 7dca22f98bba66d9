import { textOrNothing, trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import { t } from '@window/services/i18n';
import { joinParts } from './inputText';

type TodoStatus = 'completed' | 'in_progress' | 'pending' | 'unknown';

export interface TodoWriteItem {
  primaryText: string;
  secondaryText: string | null;
  status: TodoStatus;
}

const STATUSES: Record<string, TodoStatus> = {
  completed: 'completed',
  in_progress: 'in_progress',
  running: 'in_progress',
  pending: 'pending',
  todo: 'pending',
};

export function normalizeTodoStatus(value: unknown): TodoStatus {
  // Case and hyphens do not matter: 'In-Progress' becomes in_progress. A word outside the table,
  // such as 'done', becomes unknown.
  const status = trimmedText(value).toLowerCase().replaceAll('-', '_');
  return Object.hasOwn(STATUSES, status) ? STATUSES[status]! : 'unknown';
}

export function parseTodoWriteItems(input: unknown): TodoWriteItem[] | null {
  if (!isRecord(input) || !Array.isArray(input.todos)) return null;
  const items = input.todos.filter(isRecord).map(toItem);
  return items.length > 0 ? items : null;
}

function toItem(todo: Record<string, unknown>): TodoWriteItem {
  const content = textOrNothing(todo.content);
  const primaryText = textOrNothing(todo.activeForm) ?? content ?? t('coworkTodoUntitled');
  // The content appears as second text when activeForm has taken the first place and says
  // something else.
  return {
    primaryText,
    secondaryText: content && content !== primaryText ? content : null,
    status: normalizeTodoStatus(todo.status),
  };
}

export function getTodoWriteSummary(items: readonly TodoWriteItem[]): string {
  const count = (status: TodoStatus) => items.filter(item => item.status === status).length;
  const [completed, inProgress] = [count('completed'), count('in_progress')];
  // What is neither completed nor in progress counts as pending, unknown statuses included, so the
  // three counts add up to the total. The first item in progress ends the line.
  return joinParts([
    `${items.length} ${t('coworkTodoItems')}`,
    `${completed} ${t('coworkTodoCompleted')}`,
    `${inProgress} ${t('coworkTodoInProgress')}`,
    `${items.length - completed - inProgress} ${t('coworkTodoPending')}`,
    items.find(item => item.status === 'in_progress')?.primaryText,
  ]);
}
