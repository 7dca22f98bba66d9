/** State of the shut-down. Check and set a flag without an `await` in between, so that nothing runs twice. */
export interface Lifecycle {
  /** Services are being ended, or already have been. */
  isQuitting: boolean;
  isDataMigrationRestoreInProgress: boolean;
}

export function createLifecycle(): Lifecycle {
  return { isQuitting: false, isDataMigrationRestoreInProgress: false };
}
