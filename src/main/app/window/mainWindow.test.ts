import type { Shell } from '@shell/types';
import { expect, test, vi } from 'vitest';
import { createLifecycle } from '../lifecycle';
import { MainWindow } from './mainWindow';

test('the colours that the page gave for its theme stay until the stored appearance changes', () => {
  const on = () => () => {};
  const window = { destroyed: false, page: { on }, on, setColours: vi.fn() };
  const shell = { windows: { create: () => window }, screen: { workAreas: () => [], dark: false } };
  let settings: object = { theme: 'light', themeId: 'paper' };
  const store = { get: (key: string) => (key === 'app_config' ? settings : undefined), set() {} };
  const mainWindow = new MainWindow({ shell: shell as unknown as Shell, store, lifecycle: createLifecycle() });
  mainWindow.create();

  settings = { ...settings, language: 'en' };
  mainWindow.updateTitleBarOverlay();
  expect(window.setColours).not.toHaveBeenCalled();
  settings = { ...settings, theme: 'dark' };
  mainWindow.updateTitleBarOverlay();
  mainWindow.updateTitleBarOverlay();
  expect(window.setColours.mock.calls).toEqual([[expect.objectContaining({ windowBg: '#0F1117' })]]);
});
