import { useEffect, useState } from 'react';

export const ARTIFACT_PANEL_TRANSITION_MS = 200;

/** Keeps the panel of a session until it has closed. Another session has its panel at once, open or not. */
export function useTransition(sessionId: string, isOpen: boolean): { isMounted: boolean; isMoving: boolean } {
  const [last, setLast] = useState({ sessionId, isOpen, isMoving: false });
  const hasChanged = last.sessionId !== sessionId || last.isOpen !== isOpen;
  const now = hasChanged ? { sessionId, isOpen, isMoving: last.sessionId === sessionId } : last;
  if (hasChanged) setLast(now);

  useEffect(() => {
    if (!now.isMoving) return;
    const timer = setTimeout(() => setLast({ ...now, isMoving: false }), ARTIFACT_PANEL_TRANSITION_MS);
    return () => clearTimeout(timer);
  }, [now]);
  return { isMounted: isOpen || now.isMoving, isMoving: now.isMoving };
}
