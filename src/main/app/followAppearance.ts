import { setLanguage } from '@main/ground/i18n';
import type { Main } from './types';

/** Keeps the language of the main process and the frame of its window in step with the settings. */
export function followAppearance({ settings, mainWindow }: Pick<Main, 'settings' | 'mainWindow'>): void {
  const applyLanguage = (language: unknown) => setLanguage(language === 'en' ? 'en' : 'zh');
  applyLanguage(settings.get().language);
  // At each change, because the system may have become dark since the last one.
  settings.follow(
    config => config,
    () => mainWindow.updateTitleBarOverlay(),
  );
  settings.follow(config => config.language, applyLanguage);
}
