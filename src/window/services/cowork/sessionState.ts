import { CoworkMessageType, CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkMessage, CoworkSession } from '@shared/cowork/records';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { showToast } from '../windowEvents';
import { logDiagnostic } from './diagnostics';
import { reachesEnd } from './sessions/messageWindow';

export const coworkState = () => store.getState().cowork;
export const coworkActions = coworkSlice.actions;

export const listedStatus = (sessionId: string): CoworkSessionStatus | undefined =>
  coworkState().sessions.find(({ id }) => id === sessionId)?.status;

/** Prefers the open session's status: the list may lag behind it. */
export function getSessionStatus(sessionId: string): CoworkSessionStatus | undefined {
  const { currentSession } = coworkState();
  return currentSession?.id === sessionId ? currentSession.status : listedStatus(sessionId);
}

/** Updates the list and, if the session is open, the open record. */
export function isShownRunning(sessionId: string): boolean {
  const { currentSession, isStreaming } = coworkState();
  if (listedStatus(sessionId) !== CoworkSessionStatus.Running) return false;
  return currentSession?.id !== sessionId || (currentSession.status === CoworkSessionStatus.Running && isStreaming);
}

export function setSessionStatus(sessionId: string, status: CoworkSessionStatus): void {
  store.dispatch(coworkActions.updateSessionStatus({ sessionId, status }));
}

/** The streaming flag describes the open session only, so events of other sessions must not change it. */
export function setCurrentSessionStreaming(sessionId: string, streaming: boolean, reason: string): void {
  const { currentSession, currentSessionId } = coworkState();
  const currentId = currentSession?.id ?? currentSessionId;
  if (currentId === sessionId) {
    store.dispatch(coworkActions.setStreaming(streaming));
    return;
  }
  logDiagnostic(
    'debug',
    `ignored streaming=${streaming} for non-current session ${sessionId}; current=${currentId ?? 'none'}; reason=${reason}.`,
  );
}

let lastErrorStamp = 0;

const windowNoticeIds = new Set<string>();

/** Whether the message exists in this window only. It disappears when its session is loaded again. */
export const isWindowNotice = ({ id }: CoworkMessage): boolean => windowNoticeIds.has(id);

/** Index after the last loaded message that the main process has too. */
export const endOfStored = ({ messages, messagesOffset }: CoworkSession): number =>
  messagesOffset + messages.filter(message => !isWindowNotice(message)).length;

export function addErrorMessage(sessionId: string, content: string): void {
  lastErrorStamp = Math.max(Date.now(), lastErrorStamp + 1); // two notices of one failure need two ids
  addSystemMessage(sessionId, { id: `error-${lastErrorStamp}`, content, metadata: { error: content } });
}

export function addSystemMessage(sessionId: string, message: Pick<CoworkMessage, 'id' | 'content' | 'metadata'>): void {
  const { currentSession } = coworkState();
  if (currentSession?.id === sessionId && !reachesEnd(currentSession)) {
    showToast(message.content); // the end, where it belongs, is not loaded, and nobody stores it
    return;
  }
  windowNoticeIds.add(message.id);
  store.dispatch(
    coworkActions.addMessage({
      sessionId,
      message: { ...message, type: CoworkMessageType.System, timestamp: Date.now() },
    }),
  );
}
