import { isHeartbeatSessionKey } from '@shared/cowork/sessionKeys';
import { trimmedText } from '@shared/cowork/text';
import type { Turns } from '../turns';
import { AgentLifecyclePhase, phaseOf } from './lifecyclePhase';

/**
 * Notes which heartbeats are running, because the gateway must not be restarted meanwhile. No session shows them.
 * Returns false for events of other runs.
 */
export function followHeartbeat({ heartbeats }: Turns, payload: Record<string, unknown>): boolean {
  if (!isHeartbeatSessionKey(trimmedText(payload.sessionKey))) return false;
  const runId = trimmedText(payload.runId);
  const phase = phaseOf(payload);
  if (phase === AgentLifecyclePhase.Start) heartbeats.add(runId);
  if (phase === AgentLifecyclePhase.End || phase === AgentLifecyclePhase.Error) heartbeats.delete(runId);
  return true;
}
