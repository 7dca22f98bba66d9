import type { MainBridge } from '@main/bridge';
import { cowork } from '@shared/cowork/bridge';
import type { CoworkPermissionRequest } from '@shared/cowork/records';

interface WaitingPermission {
  sessionId: string;
  request: CoworkPermissionRequest;
}

/**
 * The approvals and questions that wait for the user. A page can be closed, reloaded or crash at any time, and the agent
 * would wait in vain: a new one gets from here what the old one was shown.
 */
export class WaitingPermissions {
  private readonly waiting = new Map<string, WaitingPermission>();

  constructor(private readonly bridge: Pick<MainBridge, 'publish'>) {}

  /** Shows the request to the user, and keeps it until it is dismissed. */
  ask(sessionId: string, request: CoworkPermissionRequest): void {
    const asked = { sessionId, request };
    this.waiting.set(request.requestId, asked);
    this.bridge.publish(cowork.onStreamPermission, asked);
  }

  list(): WaitingPermission[] {
    return [...this.waiting.values()];
  }

  /** The request is settled, wherever that happened. */
  dismiss(requestId: string): void {
    this.waiting.delete(requestId);
    this.bridge.publish(cowork.onStreamPermissionDismiss, { requestId });
  }

  /** Nobody waits for these answers any more. */
  dismissOfSession(sessionId: string): void {
    for (const { sessionId: owner, request } of this.list()) {
      if (owner === sessionId) this.dismiss(request.requestId);
    }
  }
}
