/*
 * Routes a gateway event to the code that owns it. Helpers get the first look at every record
 * payload, and the event name then chooses the handler. A check that returns true has consumed the
 * event, so the order of the checks decides who sees it.
 */
import { isRecord } from '@shared/json';
import type { CronEvent, EventFrame } from '@shared/runtime';
import { handleCronEvent } from '../jobs/jobRuns';
import { handleBtwChatEvent, handleBtwSideResult, isBtwAgentEvent } from '../sideQuestions/events';
import { logThinkingDiagnostic, summarizeAgentEventForThinkingDiagnostics } from '../thinking/diagnostics';
import { guarded, type Turns } from '../turns';
import { handleAgentEvent } from './agent';
import { handleChatEvent } from './chat';
import { followHeartbeat } from './heartbeats';
import { followHelper } from './helperEvents';

/** Handles one event of the gateway. Malformed and unknown events are ignored. */
export function handleGatewayEvent(turns: Turns, { event, payload, seq }: EventFrame): void {
  if (!isRecord(payload)) {
    console.debug(`[OpenClawRuntime] ignored a malformed "${event}" event.`);
    return;
  }
  guarded(`a "${event}" event`, () => {
    // False is not a failure here: an event of a helper whose own turn runs in its session goes on
    // to the switch.
    if (followHelper(turns, event, payload)) return;
    switch (event) {
      case 'chat':
        if (handleBtwChatEvent(turns, payload)) return;
        return handleChatEvent(turns, payload, seq);
      case 'chat.side_result':
        return handleBtwSideResult(turns, payload);
      case 'agent':
        // followHeartbeat returns true for every event of a heartbeat session, whatever its phase,
        // so none of them reaches handleAgentEvent.
        if (isBtwAgentEvent(turns, payload) || followHeartbeat(turns, payload)) return;
        logThinkingDiagnostic(() => summarizeAgentEventForThinkingDiagnostics(payload, seq));
        return handleAgentEvent(turns, payload, seq);
      case 'cron':
        return handleCronEvent(turns, payload as unknown as CronEvent);
      case 'exec.approval.requested':
        return turns.approvals.handleExecApprovalRequested(payload);
      case 'plugin.approval.requested':
        return turns.approvals.handlePluginApprovalRequested(payload);
      case 'exec.approval.resolved':
      case 'plugin.approval.resolved':
        return turns.approvals.handleApprovalResolved(payload);
    }
  });
}
