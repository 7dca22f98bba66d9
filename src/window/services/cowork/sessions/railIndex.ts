/*
 * Fetches a session's message rail index over the bridge and puts it in the store, where a loading
 * flag per session keeps requests from overlapping. A failure is logged and gives the caller an
 * empty list instead of an exception.
 */
import type { CoworkMessageRailItem } from '@shared/cowork/records';
import { errorText } from '@shared/errorText';
import { store } from '@window/state/store';
import { coworkBridge } from '../bridge';
import { logDiagnostic } from '../diagnostics';
import { coworkActions, coworkState } from '../sessionState';

/** Only one request per session runs at a time; calls made meanwhile return what is already loaded. */
export async function loadSessionMessageRailIndex(sessionId: string): Promise<CoworkMessageRailItem[]> {
  const { getSessionMessageRailIndex } = coworkBridge();
  if (!getSessionMessageRailIndex) return [];
  const { messageRailIndexLoadingBySessionId, messageRailIndexBySessionId } = coworkState();
  // No await may come between this check and setLoading(true), or two calls could both pass it.
  if (messageRailIndexLoadingBySessionId[sessionId]) return messageRailIndexBySessionId[sessionId] ?? [];

  const setLoading = (loading: boolean) =>
    store.dispatch(coworkActions.setMessageRailIndexLoading({ sessionId, loading }));
  setLoading(true);
  try {
    const answer = await getSessionMessageRailIndex(sessionId);
    if (!answer?.success) throw new Error(answer?.error);
    store.dispatch(coworkActions.setMessageRailIndex({ sessionId, items: answer.items }));
    logDiagnostic('info', `loaded message rail index for session ${sessionId}; received ${answer.items.length} items.`);
    return answer.items;
  } catch (error) {
    const reason = errorText(error, 'unknown error');
    logDiagnostic('warn', `failed to load message rail index for session ${sessionId}: ${reason}`);
    // No items are dispatched on this path, so a failed refresh does not replace an index that was
    // stored earlier.
    return [];
  } finally {
    // A flag left set after a failure would turn away later calls for this session.
    setLoading(false);
  }
}
