/**
 * Judges how dangerous a shell command is by its text alone. A pattern counts anywhere in it: after `sudo`, inside
 * quotes or behind a pipe.
 */

const DELETE_COMMAND_RE = /\b(?:rm|rmdir|unlink|del|erase|remove-item|trash)\b/i;
/**
 * Spans line breaks, so `-delete` may follow on a later line of the command. It needs white space
 * before it, as in `find . -name '*.tmp' -delete`.
 */
const FIND_DELETE_COMMAND_RE = /\bfind\b[\s\S]*\s-delete\b/i;
const GIT_CLEAN_COMMAND_RE = /\bgit\s+clean\b/i;
const OSASCRIPT_DELETE_RE = /\bosascript\b[\s\S]*\bdelete\b/i;
/**
 * Letters may stand on either side of the `r` and case is ignored, so `-rf`, `-fr` and `-R` all
 * match. `rm -f x` has no `r` among its options and falls through to the milder `file-delete`
 * grade.
 */
const RM_RECURSIVE_RE = /\brm\s+(?:-[a-z]*r[a-z]*|--recursive)\b/i;
/**
 * `--force-with-lease` matches too, because a word boundary lies between `--force` and the next
 * hyphen. Unlike the patterns with `[\s\S]*`, this one stays within one line.
 */
const GIT_PUSH_FORCE_RE = /\bgit\s+push\s+.*(?:--force|-f)\b/i;
const GIT_RESET_HARD_RE = /\bgit\s+reset\s+--hard\b/i;
const DD_COMMAND_RE = /\bdd\b/i;
/**
 * The boundary also holds before a dot, so `mkfs.ext4` matches.
 */
const MKFS_COMMAND_RE = /\bmkfs\b/i;
/**
 * Matches forced pushes as well, which is why their grade has to come earlier in `GRADES`.
 */
const GIT_PUSH_RE = /\bgit\s+push\b/i;
const KILL_COMMAND_RE = /\b(?:kill|killall|pkill)\b/i;
const CHMOD_COMMAND_RE = /\b(?:chmod|chown)\b/i;

export type CommandDangerReason =
  | 'recursive-delete'
  | 'git-force-push'
  | 'git-reset-hard'
  | 'disk-overwrite'
  | 'disk-format'
  | 'file-delete'
  | 'git-push'
  | 'process-kill'
  | 'permission-change';

export interface CommandDanger {
  /**
   * `safe` means only that no pattern matched; it is the fallback, not a grade of its own.
   */
  level: 'safe' | 'caution' | 'destructive';
  /** Empty for safe commands. */
  reason: CommandDangerReason | '';
}

/**
 * Wider than the reason `file-delete`: it is also true for `rm -rf build`, which
 * `getCommandDangerLevel` reports as `recursive-delete`.
 */
export function isDeleteCommand(command: string): boolean {
  // The shared patterns have no `g` flag, so `test` keeps no position between calls and the same
  // text gives the same answer again.
  return [DELETE_COMMAND_RE, FIND_DELETE_COMMAND_RE, GIT_CLEAN_COMMAND_RE, OSASCRIPT_DELETE_RE].some(pattern =>
    pattern.test(command),
  );
}

/** Sorted by severity: the first matching grade wins. */
const GRADES: readonly [matches: (command: string) => boolean, CommandDanger][] = [
  [command => RM_RECURSIVE_RE.test(command), { level: 'destructive', reason: 'recursive-delete' }],
  [command => GIT_PUSH_FORCE_RE.test(command), { level: 'destructive', reason: 'git-force-push' }],
  [command => GIT_RESET_HARD_RE.test(command), { level: 'destructive', reason: 'git-reset-hard' }],
  [command => DD_COMMAND_RE.test(command), { level: 'destructive', reason: 'disk-overwrite' }],
  [command => MKFS_COMMAND_RE.test(command), { level: 'destructive', reason: 'disk-format' }],
  [isDeleteCommand, { level: 'caution', reason: 'file-delete' }],
  [command => GIT_PUSH_RE.test(command), { level: 'caution', reason: 'git-push' }],
  [command => KILL_COMMAND_RE.test(command), { level: 'caution', reason: 'process-kill' }],
  [command => CHMOD_COMMAND_RE.test(command), { level: 'caution', reason: 'permission-change' }],
];

/**
 * For `sudo rm -rf build` both the first grade and `isDeleteCommand` would match; the first one in
 * the list gives `destructive` with `recursive-delete`.
 */
export function getCommandDangerLevel(command: string): CommandDanger {
  // A match returns the object held in `GRADES` itself, so a caller that changed it would change
  // later results too.
  return GRADES.find(([matches]) => matches(command))?.[1] ?? { level: 'safe', reason: '' };
}

/** Describes the command for a permission request. */
export function describeCommand(command: string) {
  const { level, reason } = getCommandDangerLevel(command);
  return { command, dangerLevel: level, dangerReason: reason };
}
