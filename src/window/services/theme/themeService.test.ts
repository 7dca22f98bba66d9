// @vitest-environment happy-dom
import { installTestBridge } from '@support/windowBridge';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

/**
 * What the faked media query reports. A test changes it and then calls `systemChanged`, which does
 * nothing until the service has registered its listener.
 */
let systemIsDark = false;
let systemChanged = () => {};

beforeEach(() => {
  // The service is a single instance that initializes once and asks for the media query while its
  // module loads. Fresh modules give each test a new instance that sees this test's fake.
  vi.resetModules();
  localStorage.clear();
  systemIsDark = false;
  vi.stubGlobal('matchMedia', () => ({
    // A getter, because the service keeps one query object and reads `matches` again after each
    // change.
    get matches() {
      return systemIsDark;
    },
    addEventListener: (_: string, listener: () => void) => {
      systemChanged = listener;
    },
  }));
});
afterEach(() => vi.unstubAllGlobals());

/**
 * The order matters: the bridge exists before the modules are imported, and the configuration is
 * loaded before the theme service reads it. `stored` looks into the bridge on each call, so it
 * shows later writes too.
 */
async function start(config: object, handlers = {}) {
  const bridge = installTestBridge(handlers, { app_config: config });
  const { configService } = await import('../config');
  const { themeService, synchronizeSkinTheme } = await import('.');
  await configService.init();
  themeService.initialize();
  const stored = () => bridge.stored.app_config as { theme: string; themeId: string };
  return { themeService, synchronizeSkinTheme, stored };
}

// Paper is light and can't serve dark mode, so the first dark theme replaces it. The unknown mode
// `neon` counts as system, which is light here, so Meadow stays. Only the id is repaired; `neon`
// remains stored.
test.each([
  [{ theme: 'dark', themeId: 'paper' }, 'classic-dark'],
  [{ theme: 'dark', themeId: 'ember' }, 'ember'],
  [{ theme: 'neon', themeId: 'meadow' }, 'meadow'],
  [{ theme: 'light', themeId: 'gone' }, 'classic-light'],
])('starts %o as %s and stores a repaired id', async (config, expected) => {
  const { themeService, stored } = await start(config);
  expect(themeService.getThemeId()).toBe(expected);
  expect(document.documentElement.dataset.theme).toBe(expected);
  expect(localStorage.getItem('crubel-theme-appearance')).toBe(themeService.getEffectiveTheme());
  // Initializing doesn't wait for the repaired id to be written, so the test has to.
  await vi.waitFor(() => expect(stored()).toMatchObject({ theme: config.theme, themeId: expected }));
});

test('choosing a theme by its id leaves the system mode, stores it and tells the window', async () => {
  const { themeService, stored } = await start({ theme: 'system', themeId: 'classic-light' });
  const heard = vi.fn();
  window.addEventListener('theme:default-changed', event => heard((event as CustomEvent).detail), { once: true });
  await themeService.selectDefaultThemeById('harbour');
  expect(stored()).toMatchObject({ theme: 'dark', themeId: 'harbour' });
  expect(heard).toHaveBeenCalledWith({ mode: 'dark', themeId: 'harbour' });
  await expect(themeService.selectDefaultThemeById('nope')).rejects.toThrow('Unknown theme id "nope"');
});

test('a choice that cannot be stored is taken back', async () => {
  const config = { theme: 'light', themeId: 'paper' };
  const failing = () => {
    throw new Error('disk full');
  };
  // Paper already fits light mode, so starting writes nothing and the failure first strikes when a
  // mode is selected.
  const { themeService } = await start(config, { 'store:set': failing });
  await expect(themeService.selectDefaultThemeMode('dark')).rejects.toThrow('disk full');
  expect(themeService.getDefaultSelection()).toEqual({ mode: 'light', themeId: 'paper' });
  expect(document.documentElement.dataset.theme).toBe('paper');
});

test('the system appearance is followed in system mode, but not under a skin', async () => {
  const { themeService, synchronizeSkinTheme, stored } = await start({ theme: 'system', themeId: 'classic-light' });
  systemIsDark = true;
  systemChanged();
  // The listener stores the new choice before it shows the theme, so the change appears only after
  // a wait.
  await vi.waitFor(() => expect(themeService.getThemeId()).toBe('classic-dark'));

  // Answers as if the skin had been bound to Ember before, although Classic dark is requested;
  // Ember must win.
  const bindTheme = vi.fn(async (id: string) => ({ id, boundThemeId: 'ember' }));
  const skin = { id: 's', presentation: { preferredAppearance: 'dark' as const } };
  expect(await synchronizeSkinTheme(skin, bindTheme)).toBe('ember');
  expect(bindTheme).toHaveBeenCalledWith('s', 'classic-dark');
  systemIsDark = false;
  systemChanged();
  expect(themeService.getThemeId()).toBe('ember');
  expect(stored().themeId).toBe('classic-dark');

  // Without the skin the system mode counts again. The system has become light meanwhile, so the
  // stored Classic dark no longer fits.
  expect(await synchronizeSkinTheme(null, bindTheme)).toBeNull();
  expect(themeService.getThemeId()).toBe('classic-light');
});
