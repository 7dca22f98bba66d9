import type { ValueOf } from '../valueOf';

export const AppSettingsAutoLaunchErrorCode = {
  /** Registered, but the user must still approve it in the system's settings. */
  RequiresApproval: 'requires_approval',
  UpdateFailed: 'update_failed',
} as const;
export type AppSettingsAutoLaunchErrorCode = ValueOf<typeof AppSettingsAutoLaunchErrorCode>;
