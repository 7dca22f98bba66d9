import type { Turns } from '../turns';
import type { ActiveTurn } from './activeTurn';

export type AbortedRun = Pick<ActiveTurn, 'sessionId' | 'sessionKey' | 'runId'>;

/** Ends a run in the runtime. Nobody waits for it: the turn has ended here already, or is about to. */
export function abortRun(turns: Turns, { sessionId, sessionKey, runId }: AbortedRun): void {
  const client = turns.link.getGatewayClient();
  const repeatLater = () => turns.unheardAborts.set(runId, { sessionId, sessionKey, runId });
  if (!client) return void repeatLater();
  client.request('chat.abort', { sessionKey, runId }).catch(error => {
    console.warn('[OpenClawRuntime] Failed to abort chat run:', error);
    if (turns.link.getGatewayClient() !== client) repeatLater();
  });
}

/** A gateway that outlived the link still works on what ended here meanwhile, and the next prompt would wait for it. */
export function repeatUnheardAborts(turns: Turns): void {
  const runs = [...turns.unheardAborts.values()];
  turns.unheardAborts.clear();
  for (const run of runs) abortRun(turns, run);
}
