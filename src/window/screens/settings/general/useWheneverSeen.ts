import { errorText } from '@shared/errorText';
import { useEffect, useRef } from 'react';
import { useSettingsDialog } from '../page';

/** Reads what others can change too: when the page is shown, and when the user comes back to the window. */
export function useWheneverSeen(read: () => Promise<void>): void {
  const { isPageShown } = useSettingsDialog();
  const latestRead = useRef(read);
  latestRead.current = read;
  useEffect(() => {
    if (!isPageShown) return;
    const run = () =>
      latestRead.current().catch(error => console.warn(`[Settings] a setting could not be read: ${errorText(error)}`));
    void run();
    addEventListener('focus', run);
    return () => removeEventListener('focus', run);
  }, [isPageShown]);
}
