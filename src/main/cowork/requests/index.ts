import { answering } from './answering';
import type { CoworkHandlerDeps } from './deps';
import { registerMemoryRequests } from './memoryRequests';
import { registerPermissionRequests } from './permissionRequests';
import { registerRunningTurnRequests } from './runningTurnRequests';
import { registerSessionPatchRequest } from './sessionPatch';
import { registerSessionRequests } from './sessionRequests';
import { registerSettingsRequests } from './settingsRequests';
import { registerTurnRequests } from './turnRequests';

/** Answers everything that the windows ask about sessions and their work. */
export function registerCoworkHandlers(deps: CoworkHandlerDeps): void {
  const handle = answering(deps.bridge);
  registerSessionRequests(deps.bridge, handle, deps);
  registerTurnRequests(handle, deps);
  registerRunningTurnRequests(deps.bridge, handle, deps);
  registerPermissionRequests(handle, deps);
  registerSettingsRequests(handle, deps);
  registerMemoryRequests(handle, deps);
  registerSessionPatchRequest(handle, deps);
}
