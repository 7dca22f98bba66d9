import { type ComponentType, lazy, Suspense, useState } from 'react';
import type { ConversationHandle, ConversationScreenProps } from './ConversationScreen';

export type { ConversationHandle, ConversationScreenProps };

let loaded: ComponentType<ConversationScreenProps> | undefined;

/** A chunk of its own: the window stands before anybody can read a conversation in it. */
const load = async () => {
  loaded = (await import('./ConversationScreen')).ConversationScreen;
  return { default: loaded };
};
const LazyScreen = lazy(load);
if (typeof requestIdleCallback === 'function') requestIdleCallback(() => load());

export function ConversationScreen(props: ConversationScreenProps) {
  // A lazy component first shows nothing, and that for 300 ms, even when its chunk is there.
  const [Screen] = useState(() => loaded ?? LazyScreen);
  return (
    <Suspense>
      <Screen {...props} />
    </Suspense>
  );
}
