/*
 * Takes the answer from the `dark` class of the root element, and asks again whenever the `class`
 * attribute there is changed.
 */
import { useSyncExternalStore } from 'react';

/** Whether the window is dark at the moment. */
export const useIsDark = (): boolean => useSyncExternalStore(subscribe, isDark);

const isDark = () => document.documentElement.classList.contains('dark');

function subscribe(callback: () => void): () => void {
  const observer = new MutationObserver(callback);
  observer.observe(document.documentElement, { attributeFilter: ['class'] });
  return () => observer.disconnect();
}
