import { useEffect, useRef } from 'react';
import { useSettingsDialog } from '../page';

/** Reads what others can change too: when the page is shown, and when the user comes back to the window. */
export function useWheneverSeen(read: () => void): void {
  const { isPageShown } = useSettingsDialog();
  const latestRead = useRef(read);
  latestRead.current = read;
  useEffect(() => {
    if (!isPageShown) return;
    const run = () => latestRead.current();
    run();
    addEventListener('focus', run);
    return () => removeEventListener('focus', run);
  }, [isPageShown]);
}
