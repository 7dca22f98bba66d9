/*
 * Lets the window preview and clean the temporary storage of sessions through one shared janitor.
 */
import type { MainBridge } from '@main/bridge';
import { cowork } from '@shared/cowork/bridge';
import { createCoworkTempJanitor } from '../scratch/janitor';
import type { CoworkHandlerDeps } from './deps';

export function registerTempStorageRequests({ handle }: MainBridge, { getCoworkStore, router }: CoworkHandlerDeps) {
  // The janitor gets functions, not lists, so it can see sessions that were created or became
  // active after registration.
  const janitor = createCoworkTempJanitor({
    listAllCwds: () => getCoworkStore().listRecentSessionCwds(0),
    listActiveCwds: () => getCoworkStore().listSessionCwds(router.getActiveSessionIds()),
  });
  handle(cowork.getTempStorageUsage, 'Failed to read the temporary storage', () => janitor.preview());
  handle(cowork.cleanTempStorage, 'Failed to clean the temporary storage', ({ cwds }) => janitor.clean(cwds));
}
