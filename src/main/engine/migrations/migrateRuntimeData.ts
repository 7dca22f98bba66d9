import { migrateAllFtsOnlyMemoryIndexes } from './memoryIndexes';
import { migrateLegacyCronStorageWithDoctor } from './oldCronFiles';
import type { RuntimePlace } from './runtimeCli';

/** Brings old data up to date before the gateway uses it. Never throws, because the gateway also starts without it. */
export async function migrateRuntimeData(place: RuntimePlace & { configPath: string }): Promise<void> {
  try {
    await migrateLegacyCronStorageWithDoctor(place);
  } catch (error) {
    console.warn('[OpenClaw] Legacy cron files could not be migrated:', error);
  }
  if (!place.stopped?.aborted) await migrateAllFtsOnlyMemoryIndexes(place);
}
