import { publishWebConsoleEvent } from '@main/bridge';
import { CoworkIpcChannel } from '@shared/cowork/channels';
import type { Turns } from '../turns';

/** Tells every window, and the paired browsers, that these sessions are no longer as they know them. */
export function notifySessionsChanged(turns: Turns, sessionIds: string | string[]): void {
  const ids = [sessionIds].flat().map(id => id.trim());
  const changed = [...new Set(ids)].filter(Boolean);
  if (changed.length > 0) broadcast(turns, CoworkIpcChannel.SessionsChanged, { sessionIds: changed });
}

export function notifySessionModelOverrideChanged(turns: Turns, sessionId: string, modelOverride: string): void {
  broadcast(turns, CoworkIpcChannel.SessionModelOverrideChanged, { sessionId, modelOverride });
}

function broadcast(turns: Turns, channel: string, payload: object): void {
  turns.services.bridge.sendToWindows(channel, payload);
  publishWebConsoleEvent(channel, payload);
}
