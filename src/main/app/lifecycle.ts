/** Where the process stands on its way out. Checked and set in one synchronous step, so nothing ends it twice. */
export interface Lifecycle {
  isQuitting: boolean;
  isCleanupInProgress: boolean;
  isCleanupFinished: boolean;
  isDataMigrationRestoreInProgress: boolean;
}

export function createLifecycle(): Lifecycle {
  return {
    isQuitting: false,
    isCleanupInProgress: false,
    isCleanupFinished: false,
    isDataMigrationRestoreInProgress: false,
  };
}
