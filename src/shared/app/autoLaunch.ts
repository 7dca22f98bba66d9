import type { ValueOf } from '../valueOf';

export const AppSettingsAutoLaunchErrorCode = {
  /** The entry exists. The user has to allow it in the system's settings. */
  RequiresApproval: 'requires_approval',
  UpdateFailed: 'update_failed',
} as const;
export type AppSettingsAutoLaunchErrorCode = ValueOf<typeof AppSettingsAutoLaunchErrorCode>;
