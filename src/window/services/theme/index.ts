export { installThemeStyles } from './page';
export { synchronizeSkinTheme } from './skinTheme';
export { type ThemeDefaultSelection, type ThemeMode, ThemeServiceEvent, themeService } from './themeService';
export type { Appearance, ThemeDefinition } from './themes';
