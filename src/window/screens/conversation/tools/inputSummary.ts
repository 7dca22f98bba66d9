import { hasText } from '@shared/cowork/text';
import { isRecord, recordOf } from '@shared/json';
import { getAgentDisplayNameById } from '@window/services/agents/identity';
import { normalizeToolName } from '@window/services/cowork/turns';
import { store } from '@window/state/store';
import { FILE_PATH_KEYS, getToolInputString, joinParts, type ToolInput, truncatePreview } from './inputText';
import { isTodoWriteToolName } from './names';
import { getTodoWriteSummary, parseTodoWriteItems } from './todoList';

type Summarise = (input: ToolInput) => string | null;

const firstOf =
  (...keys: string[]): Summarise =>
  input =>
    getToolInputString(input, keys) ?? null;

/**
 * A single command wins over a list. List entries without text are dropped, so ['cd a', 1, 'ls']
 * becomes 'cd a && ls', and an empty list ends as null.
 */
const command: Summarise = input => {
  const single = getToolInputString(input, ['command', 'cmd', 'script']);
  if (single) return single;
  return Array.isArray(input.commands) ? input.commands.filter(hasText).join(' && ') || null : null;
};

const file: Summarise = input => {
  const path = getToolInputString(input, FILE_PATH_KEYS);
  if (path) return path;
  return hasText(input.content) ? truncatePreview(input.content.trim().split('\n', 1)[0]!.trim()) : null;
};

/**
 * Keys have the form that normalizeToolName returns. getCronToolSummary can stand here before its
 * definition because function declarations are hoisted; a const would not be ready yet.
 */
const SUMMARIES: Record<string, Summarise> = {
  cron: getCronToolSummary,
  bash: command,
  exec: command,
  shell: command,
  read: file,
  readfile: file,
  write: file,
  writefile: file,
  edit: file,
  editfile: file,
  multiedit: file,
  glob: firstOf('pattern', 'query'),
  grep: firstOf('pattern', 'query'),
  task: firstOf('description', 'task'),
  webfetch: firstOf('url'),
  memorysearch: firstOf('query'),
  goal: firstOf('note'),
  sessionsresume: firstOf('message'),
  askuserquestion: ({ questions }) =>
    Array.isArray(questions) ? joinParts(questions.filter(isRecord).map(({ question }) => `${question ?? ''}`)) : null,
  process: input =>
    joinParts([getToolInputString(input, ['action']), getToolInputString(input, ['sessionId', 'session_id'])]) || null,
  // Agents are read from the store at the moment of the call, so a later change there does not
  // reach a summary already made. Without parts the result is '', not null.
  sessionsspawn: input =>
    joinParts([
      getAgentDisplayNameById(getToolInputString(input, ['agentId', 'agent_id']) ?? '', store.getState().agent.agents),
      truncatePreview(getToolInputString(input, ['task']) ?? ''),
    ]),
};

/** What a call is about, in one line. */
export function getToolInputSummary(toolName?: string, input?: ToolInput): string | null {
  if (!toolName || !input) return null;
  if (isTodoWriteToolName(toolName)) {
    const items = parseTodoWriteItems(input);
    return items && getTodoWriteSummary(items);
  }
  const name = normalizeToolName(toolName);
  // A plain lookup of a name like 'constructor' would find an inherited function, hence the
  // own-property check.
  return Object.hasOwn(SUMMARIES, name) ? SUMMARIES[name]!(input) : null;
}

export function getCronToolSummary(input: ToolInput): string | null {
  const action = getToolInputString(input, ['action']);
  if (!action) return null;
  const job = recordOf(input.job);
  const name = getToolInputString(job, ['name', 'id']);
  const id = getToolInputString(input, ['jobId', 'id']) ?? getToolInputString(job, ['id']);
  // Adding prefers the name, as in 'add · Daily'; the actions in the next line prefer the id. Both
  // fall back to the other.
  if (action === 'add') return joinParts([action, name ?? id]);
  if (['update', 'remove', 'run', 'runs'].includes(action)) return joinParts([action, id ?? name]);
  return joinParts([action, action === 'wake' ? getToolInputString(input, ['text']) : null]);
}
