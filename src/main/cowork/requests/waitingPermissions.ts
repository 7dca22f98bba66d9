import type { MainBridge } from '@main/bridge';
import type { Notifications } from '@main/desktop/types';
import { cowork } from '@shared/cowork/bridge';
import type { CoworkPermissionRequest } from '@shared/cowork/records';

interface WaitingPermission {
  sessionId: string;
  request: CoworkPermissionRequest;
}

/**
 * Keeps the approvals and questions that wait for the user. If a page is closed or crashes, the next one can show them
 * again. Otherwise the agent would wait forever.
 */
export class WaitingPermissions {
  private readonly waiting = new Map<string, WaitingPermission>();

  constructor(
    private readonly bridge: Pick<MainBridge, 'publish'>,
    private readonly notifications: Notifications,
  ) {}

  /** Shows a request to the user and keeps it until it is dismissed. */
  ask(sessionId: string, request: CoworkPermissionRequest): void {
    const asked = { sessionId, request };
    this.waiting.set(request.requestId, asked);
    this.bridge.publish(cowork.onStreamPermission, asked);
    this.notifications.handlePermissionRequest(sessionId, request);
  }

  list(): WaitingPermission[] {
    return [...this.waiting.values()];
  }

  /** Removes a request that has been answered or withdrawn. */
  dismiss(requestId: string): void {
    this.waiting.delete(requestId);
    this.bridge.publish(cowork.onStreamPermissionDismiss, { requestId });
    this.notifications.handlePermissionResolved(requestId);
  }

  /** Removes the session's requests when its turn has ended. */
  dismissOfSession(sessionId: string): void {
    for (const { sessionId: owner, request } of this.list()) {
      if (owner === sessionId) this.dismiss(request.requestId);
    }
  }
}
