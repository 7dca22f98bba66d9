/*
 * Rates how dangerous a request is. assessDanger takes the level and reason that come with the
 * tool input and falls back on patterns over the command when the level is not a known one. A
 * question without a command is rated by its wording instead, and a tool that is neither a
 * question nor Bash gets the lowest level.
 */
import type { CommandDanger, CommandDangerReason } from '@shared/cowork/commandDanger';
import type { CoworkPermissionRequest } from '@shared/cowork/records';
import type { TextKey } from '@window/texts';
import { isQuestionRequest, type PermissionQuestion } from './questions';

export type DangerLevel = CommandDanger['level'];

/**
 * Typed as unknown so that includes accepts an unchecked value; satisfies still rejects a misspelt
 * level.
 */
const LEVELS: readonly unknown[] = ['safe', 'caution', 'destructive'] satisfies DangerLevel[];

const DESTRUCTIVE = [
  /\brm\s+(?:-[a-z]*r[a-z]*|--recursive)\b/i,
  /\bgit\s+push\s[\s\S]*--force\b/i,
  /\bgit\s+reset\s+--hard\b/i,
  /\bdd\b/i,
  /\bmkfs\b/i,
];
const CAUTION = [
  /\b(?:rm|rmdir|unlink|del|erase|remove-item|trash)\b/i,
  /\bgit\s+push\b/i,
  /\b(?:kill|killall|pkill)\b/i,
  /\b(?:chmod|chown)\b/i,
  /\bgit\s+clean\b/i,
  /\bsudo\b/i,
];

/** For requests that come without a level of their own. */
export function detectDangerLevelFromCommand(command: string): DangerLevel {
  // Both lists match sudo rm -R /tmp/x, so the stronger one has to be tried first.
  if (DESTRUCTIVE.some(pattern => pattern.test(command))) return 'destructive';
  return CAUTION.some(pattern => pattern.test(command)) ? 'caution' : 'safe';
}

export const DANGER_REASON_I18N_MAP: Record<CommandDangerReason, TextKey> = {
  'recursive-delete': 'dangerReasonRecursiveDelete',
  'git-force-push': 'dangerReasonGitForcePush',
  'git-reset-hard': 'dangerReasonGitResetHard',
  'disk-overwrite': 'dangerReasonDiskOverwrite',
  'disk-format': 'dangerReasonDiskFormat',
  'file-delete': 'dangerReasonFileDelete',
  'git-push': 'dangerReasonGitPush',
  'process-kill': 'dangerReasonProcessKill',
  'permission-change': 'dangerReasonPermissionChange',
};

/**
 * The Chinese words stand outside the word boundaries, since \b does not see Chinese characters as
 * letters.
 */
const ASKS_TO_DELETE = /\b(?:delete|remove|rm|unlink|rmdir|erase|del)\b|删除|移除/i;

export interface DangerAssessment {
  level: DangerLevel;
  reasonKey?: TextKey;
}

const HARMLESS: DangerAssessment = { level: 'safe' };

/** `confirmation`: the question, when two buttons answer it. */
export function assessDanger(
  request: Pick<CoworkPermissionRequest, 'toolName' | 'toolInput'>,
  confirmation?: PermissionQuestion,
): DangerAssessment {
  const command = commandOf(request);
  if (isQuestionRequest(request) && !command) {
    const asksToDelete = ASKS_TO_DELETE.test(confirmation?.question ?? '');
    return asksToDelete ? { level: 'caution', reasonKey: 'dangerReasonFileDelete' } : HARMLESS;
  }
  if (!isQuestionRequest(request) && request.toolName !== 'Bash') return HARMLESS;

  const { dangerLevel, dangerReason } = request.toolInput ?? {};
  // An unknown level such as high is ignored, and rm a is then rated caution by its text.
  const level = LEVELS.includes(dangerLevel) ? (dangerLevel as DangerLevel) : detectDangerLevelFromCommand(command);
  // hasOwn keeps out inherited names: toString would be found by the in operator.
  const isKnown = typeof dangerReason === 'string' && Object.hasOwn(DANGER_REASON_I18N_MAP, dangerReason);
  return { level, ...(isKnown && { reasonKey: DANGER_REASON_I18N_MAP[dangerReason as CommandDangerReason] }) };
}

/** What is to run; a question may come with a command too. */
export const commandOf = ({ toolInput }: Pick<CoworkPermissionRequest, 'toolInput'>): string =>
  String(toolInput?.command ?? '');
