import type { ValueOf } from '../valueOf';

/** Why a file or folder could not be opened or shown. */
export const ShellOpenFailureReason = {
  NotFound: 'not_found',
  PermissionDenied: 'permission_denied',
  OpenFailed: 'open_failed',
  Unknown: 'unknown',
} as const;
export type ShellOpenFailureReason = ValueOf<typeof ShellOpenFailureReason>;
