export const DataMigrationRestoreStatus = { Success: 'success', Failed: 'failed' } as const;

export interface DataMigrationRestoreResult {
  status: (typeof DataMigrationRestoreStatus)[keyof typeof DataMigrationRestoreStatus];
  archivePath: string;
  /** The archive with the data from before. */
  rollbackPath?: string;
  restoredAt: string;
  /** Why it failed. */
  error?: string;
}

export interface DataMigrationRestoreAnswer {
  success: boolean;
  canceled?: boolean;
  /** The program starts again in a moment. */
  scheduledRestart?: boolean;
  rollbackPath?: string;
  error?: string;
}
