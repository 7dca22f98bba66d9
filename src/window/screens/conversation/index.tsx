import { lazy, Suspense } from 'react';
import type { ConversationHandle, ConversationScreenProps } from './ConversationScreen';

export type { ConversationHandle, ConversationScreenProps };

/** A chunk of its own: the window stands before anybody can read a conversation in it. */
const load = () => import('./ConversationScreen');
const Screen = lazy(async () => ({ default: (await load()).ConversationScreen }));
if (typeof requestIdleCallback === 'function') requestIdleCallback(() => load());

export function ConversationScreen(props: ConversationScreenProps) {
  return (
    <Suspense>
      <Screen {...props} />
    </Suspense>
  );
}
