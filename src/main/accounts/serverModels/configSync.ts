export interface ServerModelChange {
  forceConfigSync: boolean;
  metadataChanged: boolean;
  /** Whether models of the account are missing in `openclaw.json`. */
  modelsMissingFromConfig: boolean;
}

export function shouldSyncServerModelConfig(change: ServerModelChange): boolean {
  return change.forceConfigSync || change.metadataChanged || change.modelsMissingFromConfig;
}

/** Returns whether the configuration was applied. */
export async function syncServerModelConfigIfNeeded(
  change: ServerModelChange & { sync: () => Promise<{ success: boolean; error?: string }> },
): Promise<boolean> {
  if (!shouldSyncServerModelConfig(change)) return false;
  const { success, error } = await change.sync();
  if (!success) throw new Error(error || 'Failed to sync server model configuration.');
  return true;
}
