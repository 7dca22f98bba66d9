/*
 * Keeps the user's default theme apart from the theme on screen, which a skin may replace for a
 * while. Choices are resolved to a theme of the right appearance, stored in the configuration,
 * shown on the page and announced by a window event. The configuration has to be loaded before
 * `initialize` is called. In system mode the service also follows changes of the system's
 * appearance, except while a skin's theme is shown.
 */
import { configService } from '../config';
import { pageStorage } from '../pageStorage';
import { raiseWindowEvent } from '../windowEvents';
import { showTheme, THEME_ID_STORAGE_KEY } from './page';
import { type Appearance, allThemes, DEFAULT_THEME_ID, type ThemeDefinition } from './themes';

export type ThemeMode = Appearance | 'system';

/** The user's own choice. A skin's theme overrides it without changing it. */
export interface ThemeDefaultSelection {
  mode: ThemeMode;
  themeId: string;
}

export const ThemeServiceEvent = { DefaultChanged: 'theme:default-changed' } as const;

/**
 * Stored configuration and the argument of `setTheme` may hold other strings, so a mode is checked
 * before use.
 */
const isThemeMode = (value: unknown): value is ThemeMode => value === 'light' || value === 'dark' || value === 'system';

const findTheme = (id?: string | null) => allThemes.find(theme => theme.meta.id === id);

/** The preferred theme if it fits the appearance, else the first that does. */
function resolveThemeForAppearance(appearance: Appearance, preferredId?: string | null) {
  // With `dark` and `paper` the preferred theme is light, so the search goes on to `classic-dark`;
  // with `dark` and `ember` it ends here. An unknown or absent id is treated like one that doesn't
  // fit.
  const preferred = findTheme(preferredId);
  if (preferred?.meta.appearance === appearance) return preferred;
  return allThemes.find(theme => theme.meta.appearance === appearance);
}

/**
 * Asked for once, when the module loads; `matches` stays current on the same object. Where
 * `matchMedia` doesn't exist, system mode means light.
 */
const darkSystem = typeof matchMedia === 'function' ? matchMedia('(prefers-color-scheme: dark)') : undefined;

function resolveModeAppearance(mode: ThemeMode): Appearance {
  if (mode !== 'system') return mode;
  return darkSystem?.matches ? 'dark' : 'light';
}

/** Which theme the window shows: the user's default, unless a skin has brought one of its own. */
class ThemeService {
  private initialized = false;
  /**
   * Replaced as a whole and never changed in place, so a reference kept by `persistAndShow` still
   * holds the earlier choice.
   */
  private selection: ThemeDefaultSelection = { mode: 'system', themeId: DEFAULT_THEME_ID };
  /**
   * Set while a skin's theme is shown and null otherwise. It keeps system changes from replacing
   * that theme.
   */
  private skinThemeId: string | null = null;
  private shown: ThemeDefinition = allThemes[0]!;

  initialize(): void {
    // A second run would register another listener for system changes.
    if (this.initialized) return;
    this.initialized = true;
    try {
      this.start();
    } catch (error) {
      console.error('[ThemeService] Failed to initialize theme', error);
      this.setTheme('system');
    }
  }

  getTheme = (): ThemeMode => this.selection.mode;
  /** Appearance of the theme on screen, which may belong to a skin. */
  getThemeId = (): string => this.shown.meta.id;
  getEffectiveTheme = (): Appearance => this.shown.meta.appearance;
  getDefaultThemeId = (): string => this.selection.themeId;
  getDefaultSelection = (): ThemeDefaultSelection => this.selection;
  getAllThemes = (): ThemeDefinition[] => allThemes;

  /** Switches for this run only, without storing it. */
  setTheme(modeOrId: string): void {
    // A mode keeps the current default theme if it fits. An id also sets the mode: `harbour`
    // switches to `dark`. An unknown id changes nothing.
    const theme = isThemeMode(modeOrId)
      ? resolveThemeForAppearance(resolveModeAppearance(modeOrId), this.selection.themeId)
      : findTheme(modeOrId);
    if (!theme) return;
    this.choose(isThemeMode(modeOrId) ? modeOrId : theme.meta.appearance, theme);
  }

  async selectDefaultThemeMode(mode: ThemeMode): Promise<ThemeDefaultSelection> {
    // `themeOfMode` may throw, but inside an async method that reaches the caller as a rejection.
    return this.persistAndShow(mode, this.themeOfMode(mode));
  }

  async selectDefaultThemeById(themeId: string): Promise<ThemeDefaultSelection> {
    const theme = findTheme(themeId);
    if (!theme) throw new Error(`Unknown theme id "${themeId}"`);
    return this.persistAndShow(theme.meta.appearance, theme);
  }

  async applySkinTheme(themeId: string): Promise<void> {
    const theme = findTheme(themeId);
    if (!theme) throw new Error(`Unknown skin theme id "${themeId}"`);
    // Leaves `selection` alone and stores nothing, so `restoreDefaultTheme` can return to the
    // user's choice.
    this.skinThemeId = themeId;
    this.show(theme);
  }

  async restoreDefaultTheme(): Promise<ThemeDefaultSelection> {
    const { mode } = this.selection;
    // Resolved anew, because the system's appearance may have changed while a skin was shown. The
    // theme may then differ from the stored one, and only in that case is the configuration
    // written.
    this.choose(mode, this.themeOfMode(mode));
    const stored = configService.getConfig();
    if (stored.theme !== mode || stored.themeId !== this.selection.themeId) await this.persist(this.selection);
    return this.announce();
  }

  /** The theme bound to a skin if it fits, else the user's, else any that fits. */
  resolveSkinThemeId(boundThemeId?: string | null, preferred?: Appearance): string {
    // Without a preferred appearance every known theme fits, so a valid binding wins at once. Ids
    // that aren't found give `undefined` and are passed over.
    const fits = (theme?: ThemeDefinition) => !!theme && (!preferred || theme.meta.appearance === preferred);
    const candidates = [findTheme(boundThemeId), findTheme(this.selection.themeId), ...allThemes];
    return (candidates.find(fits) ?? findTheme(this.selection.themeId) ?? allThemes[0])?.meta.id ?? DEFAULT_THEME_ID;
  }

  private start(): void {
    const { theme, themeId } = configService.getConfig();
    const mode = isThemeMode(theme) ? theme : 'system';
    // The page's storage is asked only if the configuration has no id. It holds the id of the
    // theme that was shown last.
    const preferredId = themeId ?? pageStorage.read(THEME_ID_STORAGE_KEY);
    const target = resolveThemeForAppearance(resolveModeAppearance(mode), preferredId);
    if (target) {
      this.choose(mode, target);
      // Stores an id that was missing, unknown or of the wrong appearance. The theme is already on
      // screen, so a failed write is only logged.
      if (themeId !== target.meta.id) {
        configService
          .updateConfig({ themeId: target.meta.id })
          .catch(error => console.warn('[ThemeService] Failed to persist the migrated default theme id', error));
      }
    }
    darkSystem?.addEventListener('change', () => {
      // A change under a skin isn't lost: `restoreDefaultTheme` resolves the system mode again.
      if (this.selection.mode !== 'system' || this.skinThemeId) return;
      this.followSystem().catch(error => console.error('[ThemeService] Failed to follow the system appearance', error));
    });
  }

  private async followSystem(): Promise<void> {
    const target = resolveThemeForAppearance(resolveModeAppearance('system'), this.selection.themeId);
    if (!target) return;
    this.selection = { mode: 'system', themeId: target.meta.id };
    await this.persist(this.selection);
    this.show(target);
    this.announce();
  }

  /** Restores the previous choice, also on screen, when the new one cannot be stored. */
  private async persistAndShow(mode: ThemeMode, theme: ThemeDefinition): Promise<ThemeDefaultSelection> {
    const before = { selection: this.selection, skinThemeId: this.skinThemeId, shown: this.shown };
    try {
      // Stored first, so the screen doesn't change until the write has succeeded.
      await this.persist({ mode, themeId: theme.meta.id });
      this.choose(mode, theme);
    } catch (error) {
      // Set directly and not through `choose`, which would clear `skinThemeId` and turn a skin's
      // theme into the user's default.
      this.selection = before.selection;
      this.skinThemeId = before.skinThemeId;
      this.show(before.shown);
      throw error;
    }
    return this.announce();
  }

  private themeOfMode(mode: ThemeMode): ThemeDefinition {
    const theme = resolveThemeForAppearance(resolveModeAppearance(mode), this.selection.themeId);
    if (!theme) throw new Error(`No theme is available for mode "${mode}"`);
    return theme;
  }

  /**
   * Makes a theme the user's default in memory and ends a skin's override; storing and announcing
   * it are left to the callers.
   */
  private choose(mode: ThemeMode, theme: ThemeDefinition): void {
    this.selection = { mode, themeId: theme.meta.id };
    this.skinThemeId = null;
    this.show(theme);
  }

  private show(theme: ThemeDefinition): void {
    this.shown = theme;
    showTheme(theme);
  }

  private persist({ mode, themeId }: ThemeDefaultSelection): Promise<void> {
    return configService.updateConfig({ theme: mode, themeId });
  }

  private announce(): ThemeDefaultSelection {
    raiseWindowEvent(ThemeServiceEvent.DefaultChanged, this.selection);
    return this.selection;
  }
}

export const themeService = new ThemeService();
