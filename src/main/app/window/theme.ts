const COLOURS = {
  dark: { bg: '#0F1117', symbol: '#E6E8EE', windowBg: '#0F1117' },
  light: { bg: '#F8F9FB', symbol: '#1F2430', windowBg: '#F8F9FB' },
};

/** The colours of the main window's frame and background under the stored theme. */
export function coloursOf(appConfig: unknown, systemIsDark: boolean) {
  return COLOURS[resolveThemeFromConfig(appConfig, systemIsDark)];
}

function resolveThemeFromConfig(appConfig: unknown, systemIsDark: boolean): 'dark' | 'light' {
  const theme = (appConfig as { theme?: unknown } | undefined)?.theme;
  if (theme === 'dark' || theme === 'light') return theme;
  return systemIsDark ? 'dark' : 'light';
}
