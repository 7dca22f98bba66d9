/*
 * Creates a MainWindow on top of minimal fakes and checks that focusing shows it and that its
 * colours follow the stored appearance.
 */
import type { Shell } from '@shell/types';
import { expect, test, vi } from 'vitest';
import { createLifecycle } from '../lifecycle';
import { MainWindow } from './mainWindow';

/**
 * The fake store reads this variable at each call, so assigning to it acts like a change of the
 * stored settings.
 */
let settings: object;

function openWindow() {
  // Drops its listeners, so no window or page event reaches MainWindow in these tests.
  const on = () => () => {};
  const window = { destroyed: false, visible: true, page: { on }, on, setColours: vi.fn(), show: vi.fn(), focus() {} };
  const shell = { windows: { create: () => window }, screen: { workAreas: () => [], dark: false } };
  const store = { get: (key: string) => (key === 'app_config' ? settings : undefined), set() {} };
  const mainWindow = new MainWindow({
    shell: shell as unknown as Shell,
    store,
    lifecycle: createLifecycle(),
    startsHidden: false,
  });
  mainWindow.create();
  return { mainWindow, window };
}

test('a window whose browser has gone opens again when it is wanted', () => {
  vi.spyOn(console, 'log').mockReturnValue();
  const { mainWindow, window } = openWindow();
  mainWindow.focus('second instance activation');
  expect(window.show).toHaveBeenCalledOnce();
});

test('the colours that the page gave for its theme stay until the stored appearance changes', () => {
  settings = { theme: 'light', themeId: 'paper' };
  const { mainWindow, window } = openWindow();

  // The language isn't part of the appearance, so the colours stay untouched.
  settings = { ...settings, language: 'en' };
  mainWindow.updateTitleBarOverlay();
  expect(window.setColours).not.toHaveBeenCalled();
  settings = { ...settings, theme: 'dark' };
  mainWindow.updateTitleBarOverlay();
  // The second call finds the same dark theme as the first, which is why just one change of
  // colours is expected.
  mainWindow.updateTitleBarOverlay();
  expect(window.setColours.mock.calls).toEqual([[expect.objectContaining({ windowBg: '#0F1117' })]]);
});
