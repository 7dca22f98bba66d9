/** State of the shut-down. Check and set a flag without an `await` in between, so that nothing runs twice. */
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
