// @vitest-environment happy-dom
import { installTestBridge } from '@support/windowBridge';
import { configService } from '@window/services/config';
import { store } from '@window/state/store';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { useSettings } from './useSettings';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

/**
 * A hook needs a component to run in. This one never calls show, so the settings stay closed
 * throughout the test.
 */
function Window() {
  useSettings();
  return null;
}

// The configuration is loaded before the hook is mounted. The update then has to reach the store
// through the hook's listener alone, as nothing here dispatches the models.
test('the models of a provider are offered as soon as it is stored, also while the settings are closed', async () => {
  installTestBridge({}, { app_config: { language: 'en' } });
  await configService.init();
  const root = createRoot(document.createElement('div'));
  await act(async () => root.render(<Window />));
  const provider = {
    enabled: true,
    apiKey: 'k',
    baseUrl: 'https://a.example.com',
    models: [{ id: 'own', name: 'Own' }],
  };
  // Wrapped in act so that what the update triggers in React is finished before the store is read.
  await act(() => configService.updateConfig({ providers: { custom_0: provider } }));
  expect(store.getState().model.availableModels.map(({ id }) => id)).toContain('own');
  await act(async () => root.unmount());
});
