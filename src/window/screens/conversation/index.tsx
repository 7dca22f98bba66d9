import { type ComponentType, lazy, Suspense, useState } from 'react';
import type { ConversationHandle, ConversationScreenProps } from './ConversationScreen';

export { ConversationActions } from './actions/ConversationActions';
export { ContextControl } from './context/ContextControl';
export type { ConversationHandle, ConversationScreenProps };

let loaded: ComponentType<ConversationScreenProps> | undefined;

/** Loaded separately, since the window can start without it. */
const load = async () => {
  loaded = (await import('./ConversationScreen')).ConversationScreen;
  return { default: loaded };
};
const LazyScreen = lazy(load);
if (typeof requestIdleCallback === 'function') requestIdleCallback(() => load());

export function ConversationScreen(props: ConversationScreenProps) {
  // `React.lazy` would show nothing for 300 ms even if the chunk is loaded.
  const [Screen] = useState(() => loaded ?? LazyScreen);
  return (
    <Suspense>
      <Screen {...props} />
    </Suspense>
  );
}
