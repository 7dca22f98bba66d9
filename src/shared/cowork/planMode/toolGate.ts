/*
 * Decides whether a tool call may run in plan mode, by tool name and, for `exec`, by its command
 * too.
 */
import { isRecord } from '../../json';
import { isPlanModeSafeExecCommand } from './readOnlyCommands';

const PLAN_MODE_BLOCKED_TOOL_NAMES: ReadonlySet<string> = new Set([
  'write',
  'edit',
  'process',
  'goal',
  'message',
  'cron',
  'browser',
  'sessions_spawn',
  'sessions_resume',
  'crubelai_image_generate',
  'crubelai_video_generate',
  'crubelai_skin_manage',
]);

/** Returns why the tool is not allowed in plan mode, or undefined if it is. */
export function getPlanModeBlockedToolReason(toolName: string, args?: unknown): string | undefined {
  // The set's entries are lower case, so " Write " has to become "write" to match.
  const name = toolName.trim().toLowerCase();
  if (PLAN_MODE_BLOCKED_TOOL_NAMES.has(name)) return `blocked mutating tool ${toolName}`;
  // Names neither listed nor `exec` are allowed.
  if (name !== 'exec') return undefined;
  const command = isRecord(args) && typeof args.command === 'string' ? args.command : undefined;
  return isPlanModeSafeExecCommand(command) ? undefined : 'blocked shell command in plan mode';
}
