import { pageStorage } from '../pageStorage';
import { allThemes, type ThemeDefinition, themeStyles } from './themes';

/** Read by the page's early script, before the first paint. */
const THEME_APPEARANCE_STORAGE_KEY = 'crubel-theme-appearance';
export const THEME_ID_STORAGE_KEY = 'crubel-theme-id';

/** Adds the colours of all themes to the page; `showTheme` switches between them. */
export function installThemeStyles(): void {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(themeStyles(allThemes));
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet];
}

export function showTheme({ meta, tokens }: ThemeDefinition): void {
  const root = document.documentElement;
  root.dataset.theme = meta.id;
  root.classList.toggle('dark', meta.appearance === 'dark');
  root.classList.toggle('light', meta.appearance === 'light');
  root.style.backgroundColor = ''; // set by the early script; from now on the theme's own counts
  pageStorage.write(THEME_APPEARANCE_STORAGE_KEY, meta.appearance);
  pageStorage.write(THEME_ID_STORAGE_KEY, meta.id);
  window.desktopBridge.theme.updateTitleBar({
    bg: tokens.surface,
    symbol: tokens['text-secondary'],
    windowBg: tokens.background,
  });
}
