/*
 * Opens a preview session for a file path and gives out its address, or the reason why that
 * failed. Each session is destroyed when the path changes or the component goes away.
 */
import { useEffect, useRef, useState } from 'react';
import { messageOf } from '../frame/useLoaded';

const FAILURE = 'Failed to create preview session';

/** The address under which a file and its neighbours are served, for as long as somebody looks at it. */
export function usePreviewSession(filePath: string, onFailure?: () => void): { url?: string; error?: string } {
  const [state, setState] = useState<{ url?: string; error?: string }>({});
  // Kept in a ref so that a new callback does not close the session and open another.
  const latest = useRef(onFailure);
  latest.current = onFailure;

  useEffect(() => {
    let isGone = false;
    let held: string | undefined;
    const destroy = (sessionId: string) => {
      window.desktopBridge.artifact.destroyPreviewSession(sessionId).catch(() => undefined);
    };
    const open = async () => {
      const answer = await window.desktopBridge.artifact.createPreviewSession(filePath);
      if (!answer?.success || !answer.url || !answer.sessionId) {
        throw new Error((answer?.success === false && answer.error) || FAILURE);
      }
      // The component may have moved on while the session was being created. The cleanup had no id
      // to destroy then, so it happens here.
      if (isGone) return destroy(answer.sessionId);
      held = answer.sessionId;
      setState({ url: answer.url });
    };
    open().catch(error => {
      if (isGone) return;
      setState({ error: messageOf(error) || FAILURE });
      latest.current?.();
    });
    return () => {
      isGone = true;
      // Keeps the address of the old file from being shown for the next one.
      setState({});
      if (held) destroy(held);
    };
  }, [filePath]);
  return state;
}
