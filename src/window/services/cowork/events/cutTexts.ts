import { store } from '@window/state/store';
import { coworkBridge } from '../bridge';
import { logDiagnostic } from '../diagnostics';
import { coworkActions, coworkState, isShownRunning, isWindowNotice } from '../sessionState';

/** Ids of messages whose events had only the beginning of the text, by session. They are read when the turn has ended. */
const cutMessageIds = new Map<string, Set<string>>();

export function noteCutText(sessionId: string, messageId: string): void {
  cutMessageIds.set(sessionId, (cutMessageIds.get(sessionId) ?? new Set()).add(messageId));
  if (!isShownRunning(sessionId)) readCutTexts(sessionId);
}

export function readCutTexts(sessionId: string): void {
  const messageIds = cutMessageIds.get(sessionId) ?? [];
  cutMessageIds.delete(sessionId);
  for (const messageId of messageIds) {
    readText(sessionId, messageId).catch(error =>
      logDiagnostic('warn', `failed to read the whole text of message ${messageId}.`, error),
    );
  }
}

async function readText(sessionId: string, messageId: string): Promise<void> {
  const { currentSession } = coworkState();
  // A session that is opened later comes with whole texts.
  if (currentSession?.id !== sessionId) return;
  const stored = currentSession.messages.filter(message => !isWindowNotice(message));
  const offset = currentSession.messagesOffset + stored.findIndex(({ id }) => id === messageId);
  const answer = await coworkBridge().getSessionMessages?.({ sessionId, offset, limit: 1 });
  const message = answer?.success ? answer.messages[0] : undefined;
  if (message?.id !== messageId) return;
  const { content, metadata } = message;
  store.dispatch(coworkActions.updateMessageContent({ sessionId, messageId, content, metadata }));
}

/** Returns the text to show. An event that arrives after the whole text was read does not cut it again. */
export function keepWholeText(messageId: string, cut: string): string {
  const shown = coworkState().currentSession?.messages.find(({ id }) => id === messageId)?.content ?? '';
  return shown.length > cut.length ? shown : cut;
}
