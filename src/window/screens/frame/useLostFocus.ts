import { focusComposerIfNothingElse } from '@window/services/windowEvents';
import { useEffect } from 'react';

/**
 * Gives the composer the focus of a control that vanishes or is switched off by what it did. Else keys would reach
 * nobody.
 */
export function useLostFocus(): void {
  useEffect(() => {
    const onFocusOut = ({ target, relatedTarget }: FocusEvent) => {
      if (relatedTarget || !(target instanceof HTMLElement)) return;
      // The browser tells of both before they show.
      setTimeout(() => {
        // A dialog waits with its own controls.
        const isOff = target.matches(':disabled') && !target.closest('[aria-modal="true"]');
        if (isOff || !target.isConnected) focusComposerIfNothingElse();
      });
    };
    document.addEventListener('focusout', onFocusOut);
    return () => document.removeEventListener('focusout', onFocusOut);
  }, []);
}
