// @vitest-environment happy-dom
import { installTestBridge } from '@support/windowBridge';
import { configService } from '@window/services/config/configService';
import { coworkSlice } from '@window/state/cowork';
import { modelSlice } from '@window/state/modelSlice';
import { store } from '@window/state/store';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { expect, test, vi } from 'vitest';
import { useIsFresh } from './useIsFresh';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

/**
 * React draws nothing for a boolean, so the answer is turned into text that the test can read.
 */
const Answer = () => String(useIsFresh());

test('who gives up the last provider still gets at the tasks', async () => {
  installTestBridge();
  store.dispatch(modelSlice.actions.setAvailableModels([]));
  const root = createRoot(document.body);
  // Used twice: the first call mounts the component, and the one after the empty render mounts a
  // new one with new state.
  const draw = () =>
    act(async () =>
      root.render(
        <Provider store={store}>
          <Answer />
        </Provider>,
      ),
    );
  const isFresh = () => document.body.textContent;
  const setKey = (apiKey: string) =>
    act(() => configService.updateConfig({ providers: { custom_0: { enabled: false, apiKey, baseUrl: '' } } }));

  await draw();
  expect(isFresh()).toBe('true');
  // The provider stays disabled, so the key alone has to end the fresh state.
  await setKey('k');
  expect(isFresh()).toBe('false');
  // The configuration looks untouched again, but the mounted hook remembers that it once was not.
  await setKey('');
  expect(isFresh()).toBe('false');

  // Unmounting discards that memory and the key is empty by now, so from here the stored session
  // alone keeps the answer false.
  await act(async () => root.render(null)); // the next start
  store.dispatch(coworkSlice.actions.setSessions([{ id: 'a' } as never]));
  await draw();
  expect(isFresh()).toBe('false');
  await act(async () => root.unmount());
});
