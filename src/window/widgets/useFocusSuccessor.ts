import { type RefObject, useEffect } from 'react';

/** When one of the changes has removed the focused control, the successor gets the focus. */
export function useFocusSuccessor(successor: RefObject<HTMLElement | null>, changes: readonly unknown[]): void {
  const passOn = () => {
    if (document.activeElement === document.body) successor.current?.focus();
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller knows what removes its controls
  useEffect(passOn, changes);
}
