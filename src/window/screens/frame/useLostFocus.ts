import { focusComposerIfNothingElse } from '@window/services/windowEvents';
import { useEffect } from 'react';

/**
 * Moves the focus to the composer when the focused control disappears or becomes disabled. Otherwise typing would be
 * lost.
 */
export function useLostFocus(): void {
  useEffect(() => {
    const onFocusOut = ({ target, relatedTarget }: FocusEvent) => {
      if (relatedTarget || !(target instanceof HTMLElement)) return;
      // The event comes before the control is removed or disabled, so look a moment later.
      setTimeout(() => {
        // A disabled control in a dialog will be enabled again.
        const isOff = target.matches(':disabled') && !target.closest('[aria-modal="true"]');
        if (isOff || !target.isConnected) focusComposerIfNothingElse();
      });
    };
    document.addEventListener('focusout', onFocusOut);
    return () => document.removeEventListener('focusout', onFocusOut);
  }, []);
}
