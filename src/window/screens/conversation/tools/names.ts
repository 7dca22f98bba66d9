/*
 * Maps tool names to labels and answers what kind of tool a name stands for. Lookups use the
 * normalized name, so 'read_file' and 'Read File' both reach the key readfile, and keys in other
 * forms would not be found.
 */
import { normalizeToolName } from '@window/services/cowork/turns';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';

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

/** Tools that other programs do not know. Their names are in the user's language. */
const OWN_NAMES: Record<string, TextKey> = {
  sessionsyield: 'toolSessionsYield',
  sessionsresume: 'toolSessionsResume',
  sessionsread: 'toolSessionsRead',
  memorysearch: 'toolMemorySearch',
  goal: 'coworkGoal',
};

/** Labels of known tools. Other names are shown unchanged. */
export function getToolDisplayName(toolName?: string): string {
  if (!toolName) return 'Tool';
  const name = normalizeToolName(toolName);
  if (Object.hasOwn(OWN_NAMES, name)) return t(OWN_NAMES[name]!);
  // The own-property check keeps a name like 'constructor' from matching something inherited; it
  // comes back as it was given.
  return Object.hasOwn(DISPLAY_NAMES, name) ? DISPLAY_NAMES[name]! : toolName;
}

/**
 * Compares labels, so exec, bash and shell all count. Changing the label 'Bash' in DISPLAY_NAMES
 * without changing it here would make this false for them.
 */
export const isBashTool = (toolName = '') => getToolDisplayName(toolName) === 'Bash';
export const isQuestionTool = (toolName = '') => getToolDisplayName(toolName) === 'Question';
export const isSpawnTool = (toolName = '') => normalizeToolName(toolName) === 'sessionsspawn';
export const isTodoWriteToolName = (toolName = '') => normalizeToolName(toolName) === 'todowrite';
