import { type MainBridge, publishWebConsoleEvent } from '@main/bridge';
import type { CoworkPermissionRequest } from '@shared/cowork/records';

interface WaitingPermission {
  sessionId: string;
  request: CoworkPermissionRequest;
}

const ASKED = 'cowork:stream:permission';
const DISMISSED = 'cowork:stream:permissionDismiss';

/**
 * The approvals and questions that wait for the user. A page can be closed, reloaded or crash at any time, and the agent
 * would wait in vain: a new one gets from here what the old one was shown.
 */
export class WaitingPermissions {
  private readonly waiting = new Map<string, WaitingPermission>();

  constructor(private readonly target: Pick<MainBridge, 'sendToWindows'>) {}

  /** To be used by whoever asks the user: remembers each request on its way to the windows. */
  readonly sendToWindows: MainBridge['sendToWindows'] = (channel, payload) => {
    if (channel === ASKED) {
      const asked = payload as WaitingPermission;
      this.waiting.set(asked.request.requestId, asked);
    }
    if (channel === DISMISSED) this.waiting.delete((payload as { requestId: string }).requestId);
    this.target.sendToWindows(channel, payload);
  };

  list(): WaitingPermission[] {
    return [...this.waiting.values()];
  }

  /** The request is settled, wherever that happened. */
  dismiss(requestId: string): void {
    publishWebConsoleEvent(DISMISSED, { requestId });
    this.sendToWindows(DISMISSED, { requestId });
  }

  /** Nobody waits for these answers any more. */
  dismissOfSession(sessionId: string): void {
    for (const { sessionId: owner, request } of this.list()) {
      if (owner === sessionId) this.dismiss(request.requestId);
    }
  }
}
