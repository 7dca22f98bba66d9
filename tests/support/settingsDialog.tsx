/*
 * Renders the real settings dialog into the document over a test bridge, and finds and presses its
 * buttons by name. The stored configuration is put in place first, then the config service loads,
 * and the dialog is drawn last. Clicks, drawing and unmounting all go through React's `act`, so
 * their updates are flushed before a test looks at the page.
 */
import type { AppConfig } from '@shared/app/appConfig';
import { configService } from '@window/services/config/configService';
import { i18nService } from '@window/services/i18n';
import { store } from '@window/state/store';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { onTestFinished, vi } from 'vitest';
import { SettingsDialog } from '../../src/window/screens/settings/SettingsDialog';
import { type Handlers, installTestBridge } from './windowBridge';

/** The last button with this name. A dialog on top comes after what it covers. */
export const findButton = (name: string) =>
  [...document.querySelectorAll<HTMLButtonElement>('button')].findLast(
    button => (button.getAttribute('aria-label') ?? button.textContent) === name,
  )!;
/**
 * A name that no button has makes the click throw, so the returned promise rejects.
 */
export const pressButton = (name: string) => act(async () => findButton(name).click());

/** Shows a page of the settings, in English, until the test ends. `config` is stored already. */
export async function openSettings(initialTab: string, handlers: Handlers = {}, config: Partial<AppConfig> = {}) {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  // `config` is spread last, so its keys win over the two defaults.
  const bridge = installTestBridge(handlers, { app_config: { language: 'en', language_initialized: true, ...config } });
  await configService.init();
  i18nService.setLanguage('en', { persist: false });
  const onClose = vi.fn<() => void>();
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  // Unmounting comes first so that effects clean up while their elements still exist.
  onTestFinished(async () => {
    await act(async () => root.unmount());
    document.body.replaceChildren();
  });
  await act(async () =>
    root.render(
      <Provider store={store}>
        <SettingsDialog initialTab={initialTab} onClose={onClose} />
      </Provider>,
    ),
  );
  return { ...bridge, onClose };
}
