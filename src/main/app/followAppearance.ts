import { setLanguage } from '@main/ground/i18n';
import type { Main } from './types';

/** Applies the language and the theme from the settings to the main process and its window. */
export function followAppearance({ settings, mainWindow }: Pick<Main, 'settings' | 'mainWindow'>): void {
  const applyLanguage = (language: unknown) => setLanguage(language === 'en' ? 'en' : 'zh');
  applyLanguage(settings.get().language);
  // Runs on every change, because the system may have switched to dark mode in the meantime.
  settings.follow(
    config => config,
    () => mainWindow.updateTitleBarOverlay(),
  );
  settings.follow(config => config.language, applyLanguage);
}
