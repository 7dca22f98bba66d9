import type { Turns } from '../turns';
import type { ActiveTurn } from './activeTurn';

export type AbortedRun = Pick<ActiveTurn, 'sessionId' | 'sessionKey' | 'runId'>;

/** Asks the runtime to end a run, without waiting for the answer. */
export function abortRun(turns: Turns, { sessionId, sessionKey, runId }: AbortedRun): void {
  const client = turns.link.getGatewayClient();
  const repeatLater = () => turns.unheardAborts.set(runId, { sessionId, sessionKey, runId });
  if (!client) return void repeatLater();
  client.request('chat.abort', { sessionKey, runId }).catch(error => {
    console.warn('[OpenClawRuntime] Failed to abort chat run:', error);
    if (turns.link.getGatewayClient() !== client) repeatLater();
  });
}

/** Aborts the runs that ended here while the link was down. Otherwise the next prompt would wait for them. */
export function repeatUnheardAborts(turns: Turns): void {
  const runs = [...turns.unheardAborts.values()];
  turns.unheardAborts.clear();
  for (const run of runs) abortRun(turns, run);
}
