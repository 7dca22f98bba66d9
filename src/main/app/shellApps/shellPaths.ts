/*
 * Turns path strings into native Windows ones and gives a reason when an open has failed. The two
 * halves are independent: normalising only rewrites text and does not touch the disk, while the
 * status check calls stat on the path after the failure. If stat succeeds, the path was fine and
 * the opening itself failed; if it throws, its error code decides the reason.
 */
import fs from 'node:fs';
import type { ShellOpenResult } from '@shared/app/bridge';
import { safeDecode } from '@shared/url';

type FailedOpen = Extract<ShellOpenResult, { success: false }>;

/** Converts file URLs and, on Windows, Unix-like paths to native ones. */
export function normalizeWindowsShellPath(input: string, platform = process.platform): string {
  const trimmed = input.trim();
  if (!trimmed) return input;
  const path = /^(file|localfile):\/\//i.test(trimmed) ? safeDecode(trimmed.replace(/^\w+:\/\//, '')) : trimmed;
  if (platform !== 'win32') return path;

  const local = path.replace(/^\/(?=[a-z]:)/i, '');
  // /c/Users/a gives drive "c" and rest "Users/a", which becomes C:\Users\a. Without a match the
  // empty array leaves `drive` undefined, and the next check takes over. A bare /c/ has no rest
  // and stays as it is.
  const [, drive, rest] = local.match(/^[/\\]([a-z])[/\\]([\s\S]+)$/i) ?? [];
  if (drive) return `${drive.toUpperCase()}:\\${rest!.replace(/[/\\]+/g, '\\')}`;
  if (/^[a-z]:[/\\]/i.test(local)) return local[0]!.toUpperCase() + local.slice(1).replaceAll('/', '\\');
  return local;
}

export function getFileAccessFailureReason(error: unknown): FailedOpen['reason'] {
  // A thrown null or undefined has no code to read, so it becomes an empty object and ends as
  // "unknown".
  const { code } = (error ?? {}) as NodeJS.ErrnoException;
  if (code === 'ENOENT') return 'not_found';
  return code === 'EACCES' || code === 'EPERM' ? 'permission_denied' : 'unknown';
}

/** Finds out whether a failed open was caused by the path or by a missing application. */
export async function getFailedShellPathStatus(operation: string, path: string, error: string): Promise<FailedOpen> {
  try {
    await fs.promises.stat(path);
    console.warn(`[Shell] failed to ${operation} because the system could not open the existing path:`, path);
    return { success: false, error, reason: 'open_failed' };
  } catch (cause) {
    console.warn(`[Shell] failed to ${operation} because the path is not accessible:`, path, cause);
    return { success: false, error, reason: getFileAccessFailureReason(cause) };
  }
}
