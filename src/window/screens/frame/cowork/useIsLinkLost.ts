/*
 * Returns true once the bridge has been disconnected for 600 ms, and false again on reconnection.
 * A drop of 200 ms clears its timer before it fires, so no render follows. Unmounting clears a
 * pending timer too.
 */
import { useEffect, useState } from 'react';

/** A connection that returns within this time is not reported as lost. */
const PATIENCE_MS = 600;

export function useIsLinkLost(): boolean {
  const [isLost, setIsLost] = useState(false);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const { rawEvents } = window.desktopBridge;
    const cleanups = [
      rawEvents.on('bridge:disconnected', () => {
        timer = setTimeout(() => setIsLost(true), PATIENCE_MS);
      }),
      rawEvents.on('bridge:reconnected', () => {
        clearTimeout(timer);
        setIsLost(false);
      }),
      () => clearTimeout(timer),
    ];
    return () => {
      for (const cleanup of cleanups) cleanup();
    };
  }, []);
  return isLost;
}
