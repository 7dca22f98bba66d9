import { CoworkUiEvent, raiseWindowEvent } from '@window/services/windowEvents';
import { useLayoutEffect, useRef } from 'react';

/** An element that goes while it holds the focus leaves it to the composer. Else keys would reach nobody. */
export function useHandOverFocus<Holder extends HTMLElement>() {
  const holder = useRef<Holder>(null);
  useLayoutEffect(
    () => () => {
      if (holder.current?.contains(document.activeElement))
        raiseWindowEvent(CoworkUiEvent.FocusInput, { clear: false });
    },
    [],
  );
  return holder;
}
