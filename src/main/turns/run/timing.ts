/** When each stage began and ended, from the prompt to the first text of the answer. */
export interface FirstResponseTiming {
  /**
   * The one time that is set from the start. The others stay empty when a turn skips a stage or
   * ends before it.
   */
  turnStartedAtMs: number;
  gatewayReadyStartedAtMs?: number;
  gatewayReadyEndedAtMs?: number;
  modelPatchStartedAtMs?: number;
  modelPatchEndedAtMs?: number;
  promptBuildStartedAtMs?: number;
  promptBuildEndedAtMs?: number;
  /**
   * Not set by `depart` itself, which hands the timing object on to `buildOutboundPrompt`.
   */
  chatHistoryStartedAtMs?: number;
  chatHistoryEndedAtMs?: number;
  chatSendStartedAtMs?: number;
  /**
   * Events of the run can arrive before this answer, so the lifecycle may have the earlier time.
   * With an answer at 1050 and a lifecycle start at 1000, the log shows `-50ms`.
   */
  chatSendAckAtMs?: number;
  lifecycleStartedAtMs?: number;
  firstVisibleAssistantAtMs?: number;
  firstVisibleAssistantSource?: 'agent' | 'chat';
}

export const createFirstResponseTiming = (): FirstResponseTiming => ({ turnStartedAtMs: Date.now() });

/**
 * Gives `250ms` for 1000 and 1250, and `n/a` if either time is missing, so a skipped stage does
 * not show up as `NaNms`.
 */
export const formatTimingDuration = (start?: number, end?: number) => (start && end ? `${end - start}ms` : 'n/a');

interface TimedTurn {
  sessionId: string;
  runId: string;
  firstResponseTiming: FirstResponseTiming;
}

/** Logs when the first text of the answer became visible, once per turn. */
export function logFirstResponseTiming(turn: TimedTurn, source: 'agent' | 'chat', visibleTextLength: number): void {
  const timing = turn.firstResponseTiming;
  // The text can become visible through either source. The first one to report wins, and later
  // calls change nothing.
  if (timing.firstVisibleAssistantAtMs) return;
  const now = Date.now();
  timing.firstVisibleAssistantAtMs = now;
  timing.firstVisibleAssistantSource = source;
  const between = formatTimingDuration;
  console.log(
    '[OpenClawRuntimeTiming] first visible assistant content received.',
    `Session ${turn.sessionId}.`,
    `Run ${turn.runId}.`,
    `Source ${source}.`,
    `Visible text length ${visibleTextLength}.`,
    `Total ${between(timing.turnStartedAtMs, now)}.`,
    `Gateway ready ${between(timing.gatewayReadyStartedAtMs, timing.gatewayReadyEndedAtMs)}.`,
    `Model patch ${between(timing.modelPatchStartedAtMs, timing.modelPatchEndedAtMs)}.`,
    `Prompt build ${between(timing.promptBuildStartedAtMs, timing.promptBuildEndedAtMs)}.`,
    `History probe ${between(timing.chatHistoryStartedAtMs, timing.chatHistoryEndedAtMs)}.`,
    `Chat send ack ${between(timing.chatSendStartedAtMs, timing.chatSendAckAtMs)}.`,
    `Ack to lifecycle ${between(timing.chatSendAckAtMs, timing.lifecycleStartedAtMs)}.`,
    `Lifecycle to first content ${between(timing.lifecycleStartedAtMs, now)}.`,
    `Ack to first content ${between(timing.chatSendAckAtMs, now)}.`,
  );
}

/**
 * Takes the run id as an argument and logs that one, not the turn's own. Only the first start
 * counts. If the answer to the request is still on its way, the time since then is logged as
 * `n/a`.
 */
export function logLifecycleStart(turn: TimedTurn, runId: string): void {
  const timing = turn.firstResponseTiming;
  if (timing.lifecycleStartedAtMs) return;
  timing.lifecycleStartedAtMs = Date.now();
  console.log(
    '[OpenClawRuntimeTiming] agent lifecycle started.',
    `Session ${turn.sessionId}.`,
    `Run ${runId}.`,
    `Total ${formatTimingDuration(timing.turnStartedAtMs, timing.lifecycleStartedAtMs)}.`,
    `Ack to lifecycle ${formatTimingDuration(timing.chatSendAckAtMs, timing.lifecycleStartedAtMs)}.`,
  );
}
