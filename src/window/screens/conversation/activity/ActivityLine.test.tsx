// @vitest-environment happy-dom

import type { CoworkMessage, CoworkSession } from '@shared/cowork/records';
import { installTestBridge } from '@support/windowBridge';
import { i18nService } from '@window/services/i18n';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { expect, test, vi } from 'vitest';
import { ActivityLine } from './ActivityLine';

// React warns about updates inside act unless this flag is set.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
installTestBridge({});

const answer = { id: 'a', type: 'assistant', content: 'Done.', timestamp: 0 } as CoworkMessage;
/**
 * Spreads the answer and replaces its type and text, so the metadata error is what marks it as a
 * failure.
 */
const error = { ...answer, type: 'system', content: 'No credit.', metadata: { error: 'No credit.' } } as CoworkMessage;

// The idle case expects silence although it ends with the same answer as the completed one: the
// status alone makes the difference.
test.each([
  ['completed', answer, 'The answer is complete'],
  ['error', error, 'No credit.'],
  ['idle', answer, ''],
] as const)('who listens hears how a turn ended that is %s', async (status, last, expected) => {
  i18nService.setLanguage('en', { persist: false });
  const container = document.createElement('div');
  const root = createRoot(container);
  const draw = (session: Partial<CoworkSession>) =>
    act(async () =>
      root.render(
        <Provider store={store}>
          <ActivityLine session={{ id: 's', ...session } as CoworkSession} />
        </Provider>,
      ),
    );
  // Must come before the first draw with a running session. The line speaks of an end only if it
  // has seen streaming while mounted, so without this step each case would give an empty text.
  store.dispatch(coworkSlice.actions.setStreaming(true));
  await draw({ status: 'running', messages: [], messagesOffset: 0, totalMessages: 0 });
  await act(async () => store.dispatch(coworkSlice.actions.setStreaming(false)));
  await draw({ status, messages: [last], messagesOffset: 0, totalMessages: 1 });
  expect(container.textContent).toBe(expected);
  // The store is shared by the cases, so a root left mounted would still react to the next case's
  // dispatches.
  await act(async () => root.unmount());
});
