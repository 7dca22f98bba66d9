/*
 * Publishes changes of sessions over the bridge, so that listeners can refresh what they show.
 */
import { cowork } from '@shared/cowork/bridge';
import type { Turns } from '../turns';

/** Asks the windows and paired browsers to load these sessions again. */
export function notifySessionsChanged({ services }: Turns, sessionIds: string | string[]): void {
  const ids = [sessionIds].flat().map(id => id.trim());
  // Ids are trimmed before duplicates go, so [' a', 'a', ''] becomes ['a']. If no id is left,
  // nothing is published.
  const changed = [...new Set(ids)].filter(Boolean);
  if (changed.length > 0) services.bridge.publish(cowork.onSessionsChanged, { sessionIds: changed });
}

export function notifySessionModelOverrideChanged({ services }: Turns, sessionId: string, modelOverride: string): void {
  services.bridge.publish(cowork.onSessionModelOverrideChanged, { sessionId, modelOverride });
}
