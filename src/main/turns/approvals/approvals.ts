import { setTimeout as sleep } from 'node:timers/promises';
import type { CoworkPermissionRequest, CoworkPermissionResult } from '@shared/cowork/records';
import { isCronSessionKey } from '@shared/cowork/sessionKeys';
import { errorText } from '@shared/errorText';
import type { GatewayClientLike, OpenClawApprovalDecision } from '@shared/runtime';
import { t } from '../texts';
import {
  buildExecApprovalPermissionRequest,
  buildPluginApprovalPermissionRequest,
  parseApprovalResolvedPayload,
  parseExecApprovalRequestedPayload,
  parsePluginApprovalRequestedPayload,
  resolveApprovalDecision,
} from './requests';

const CONTINUATION_CHECKS = 11;
const CONTINUATION_CHECK_MS = 1_000;

interface PendingOpenClawApproval {
  requestId: string;
  sessionId: string;
  /** The session of the run that asks. */
  sessionKey: string;
  kind: 'exec' | 'plugin';
  /** Approved by a rule, so the runtime need not ask about this command again. */
  allowAlways?: boolean;
  allowedDecisions?: OpenClawApprovalDecision[];
  /** True if the run waits for the decision and then continues by itself. */
  blocking: boolean;
}

export interface ApprovalsDeps {
  getGatewayClient(): GatewayClientLike | null;
  resolveSessionId(sessionKey: string): string | null;
  isSessionInStopCooldown(sessionId: string): boolean;
  isManualStopSuppressed(sessionId: string, sessionKey: string): boolean;
  sessionExists(sessionId: string): boolean;
  isSessionActive(sessionId: string): boolean;
  continueSession(sessionId: string, prompt: string): Promise<void>;
  emitPermissionRequest(sessionId: string, request: CoworkPermissionRequest): void;
  emitPermissionResolved(sessionId: string, requestId: string): void;
  emitError(sessionId: string, error: string): void;
}

/** Asks the user before the agent does what needs an approval, and sends the decision to the runtime. */
export class Approvals {
  private readonly pending = new Map<string, PendingOpenClawApproval>();

  constructor(private readonly deps: ApprovalsDeps) {}

  handleExecApprovalRequested(payload: unknown): void {
    const parsed = parseExecApprovalRequestedPayload(payload);
    // The runtime repeats open questions when the link is back.
    if (!parsed || this.pending.has(parsed.requestId)) return;
    const sessionId = this.sessionOf(parsed, 'approval');
    if (!sessionId) return;
    const { requestId, sessionKey, request, shouldAutoApprove } = parsed;
    const approval = { requestId, sessionId, sessionKey, kind: 'exec' as const, blocking: request.blocking === true };
    this.pending.set(requestId, { ...approval, allowAlways: shouldAutoApprove });
    if (shouldAutoApprove) this.respondToPermission(requestId, { behavior: 'allow', updatedInput: {} });
    else this.deps.emitPermissionRequest(sessionId, buildExecApprovalPermissionRequest(parsed));
  }

  handlePluginApprovalRequested(payload: unknown): void {
    const parsed = parsePluginApprovalRequestedPayload(payload);
    const sessionId = parsed && this.sessionOf(parsed, 'plugin approval');
    if (!sessionId) return;
    const { requestId, sessionKey, allowedDecisions } = parsed;
    this.pending.set(requestId, { requestId, sessionId, sessionKey, kind: 'plugin', allowedDecisions, blocking: true });
    this.deps.emitPermissionRequest(sessionId, buildPluginApprovalPermissionRequest(parsed));
  }

  /** The request was answered here or elsewhere, or it has expired. */
  handleApprovalResolved(payload: unknown): void {
    const approval = this.pending.get(parseApprovalResolvedPayload(payload) ?? '');
    if (approval) this.drop(approval);
  }

  /** Ignores unknown ids: they belong to questions that did not come from the gateway. */
  respondToPermission(requestId: string, result: CoworkPermissionResult): void {
    const approval = this.pending.get(requestId);
    if (!approval) return;
    // Closes the dialog in every window at once, even if the call below fails.
    this.drop(approval);
    const client = this.deps.getGatewayClient();
    if (client) void this.resolve(client, approval, resolveApprovalDecision(approval, result));
  }

  /** Withdraws all questions of a session whose turn has ended. */
  clearBySession(sessionId: string): void {
    for (const approval of this.pending.values()) if (approval.sessionId === sessionId) this.drop(approval);
  }

  /** Withdraws only the questions that the ended run was waiting for. A job's run may be at work beside the turn. */
  clearBlocking(sessionId: string, endedKey?: string): void {
    for (const approval of this.pending.values()) {
      const { sessionKey } = approval;
      const isOfEnded = sessionKey === endedKey || !isCronSessionKey(sessionKey);
      if (approval.sessionId === sessionId && approval.blocking && isOfEnded) this.drop(approval);
    }
  }

  private drop({ requestId, sessionId }: PendingOpenClawApproval): void {
    this.pending.delete(requestId);
    this.deps.emitPermissionResolved(sessionId, requestId);
  }

  private sessionOf({ requestId, sessionKey }: { requestId: string; sessionKey: string }, what: string): string | null {
    const sessionId = this.deps.resolveSessionId(sessionKey);
    if (!sessionId) return null;
    const stopped =
      (this.deps.isSessionInStopCooldown(sessionId) && 'stopped session') ||
      (this.deps.isManualStopSuppressed(sessionId, sessionKey) && 'manually stopped desktop session');
    if (!stopped) return sessionId;
    console.log(`[OpenClawRuntime] suppressed ${what} for ${stopped}, requestId:`, requestId, 'sessionId:', sessionId);
    return null;
  }

  private async resolve(
    client: GatewayClientLike,
    { requestId, sessionId, kind, allowAlways, blocking }: PendingOpenClawApproval,
    decision: OpenClawApprovalDecision,
  ): Promise<void> {
    try {
      await client.request(`${kind}.approval.resolve`, { id: requestId, decision });
    } catch (error) {
      const reason = errorText(error);
      this.deps.emitError(sessionId, `Failed to resolve OpenClaw approval: ${reason}`);
      return;
    }
    if (kind === 'exec' && !allowAlways && !blocking) await this.continueAfter(sessionId, decision);
  }

  /** Continues the conversation after the decision, because the run did not wait for it. */
  private async continueAfter(sessionId: string, decision: OpenClawApprovalDecision): Promise<void> {
    const prompt = t(decision === 'deny' ? 'execApprovalDenied' : 'execApprovalApproved');
    for (let check = 1; check <= CONTINUATION_CHECKS && this.deps.sessionExists(sessionId); check++) {
      if (!this.deps.isSessionActive(sessionId)) {
        await this.deps
          .continueSession(sessionId, prompt)
          .catch(error => console.warn('[OpenClawRuntime] failed to continue session after approval:', error));
        return;
      }
      if (check < CONTINUATION_CHECKS) await sleep(CONTINUATION_CHECK_MS);
    }
  }
}
