import type { CoworkHandlerDeps } from './deps';
import { registerMemoryRequests } from './memoryRequests';
import { registerPermissionRequests } from './permissionRequests';
import { registerRunningTurnRequests } from './runningTurnRequests';
import { registerSessionPatchRequest } from './sessionPatch';
import { registerSessionRequests } from './sessionRequests';
import { registerSettingsRequests } from './settingsRequests';
import { registerTempStorageRequests } from './tempStorageRequests';
import { registerTurnRequests } from './turnRequests';

/** Handles the windows' requests about sessions. */
export function registerCoworkHandlers(deps: CoworkHandlerDeps): void {
  const { bridge } = deps;
  registerSessionRequests(bridge, deps);
  registerTurnRequests(bridge, deps);
  registerRunningTurnRequests(bridge, deps);
  registerPermissionRequests(bridge, deps);
  registerSettingsRequests(bridge, deps);
  registerMemoryRequests(bridge, deps);
  registerSessionPatchRequest(bridge, deps);
  registerTempStorageRequests(bridge, deps);
}
