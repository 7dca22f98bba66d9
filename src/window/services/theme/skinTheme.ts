import { themeService } from './themeService';
import type { Appearance } from './themes';

export interface SkinWithTheme {
  id: string;
  boundThemeId?: string | null;
  presentation?: { preferredAppearance?: Appearance };
}

/** Binds a theme to a skin. An existing binding is kept, so the returned theme may be another one. */
type BindTheme = (skinId: string, themeId: string) => Promise<SkinWithTheme>;

/** Shows the theme that belongs to the active skin, or the user's own without one. */
export async function synchronizeSkinTheme(skin: SkinWithTheme | null, bindTheme: BindTheme): Promise<string | null> {
  if (!skin) {
    await themeService.restoreDefaultTheme();
    return null;
  }
  const preferred = skin.presentation?.preferredAppearance;
  const themeId = themeService.resolveSkinThemeId(skin.boundThemeId, preferred);
  await themeService.applySkinTheme(themeId);
  if (skin.boundThemeId) return themeId;

  const stored = await bindTheme(skin.id, themeId);
  const boundThemeId = themeService.resolveSkinThemeId(stored.boundThemeId ?? themeId, preferred);
  if (boundThemeId !== themeId) await themeService.applySkinTheme(boundThemeId);
  return boundThemeId;
}
