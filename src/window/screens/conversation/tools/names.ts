import { normalizeToolName } from '@window/services/cowork/turns';

const DISPLAY_NAMES: Record<string, string> = {
  cron: 'Cron',
  exec: 'Bash',
  bash: 'Bash',
  shell: 'Bash',
  read: 'Read',
  readfile: 'Read',
  write: 'Write',
  writefile: 'Write',
  edit: 'Edit',
  editfile: 'Edit',
  multiedit: 'MultiEdit',
  process: 'Process',
  sessionsspawn: 'Subagent',
  askuserquestion: 'Question',
};

/** Labels of known tools. Other names are shown unchanged. */
export function getToolDisplayName(toolName?: string): string {
  if (!toolName) return 'Tool';
  const name = normalizeToolName(toolName);
  return Object.hasOwn(DISPLAY_NAMES, name) ? DISPLAY_NAMES[name]! : toolName;
}

export const isBashTool = (toolName = '') => getToolDisplayName(toolName) === 'Bash';
export const isQuestionTool = (toolName = '') => getToolDisplayName(toolName) === 'Question';
export const isTodoWriteToolName = (toolName = '') => normalizeToolName(toolName) === 'todowrite';
