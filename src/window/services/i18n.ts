import type { LocalizedText } from '@shared/localizedText';
import { type TextKey, texts } from '@window/texts';
import { useSyncExternalStore } from 'react';
import { configService } from './config';
import { pageStorage } from './pageStorage';

export type Language = 'zh' | 'en';

/** The page's start-up screen reads it before any script of the application runs. */
const LANGUAGE_HINT_STORAGE_KEY = 'crubel-language';

const isLanguage = (value: unknown): value is Language => value === 'zh' || value === 'en';

/** The window's current language, and the texts in it. */
class I18nService {
  private currentLanguage!: Language;
  private readonly subscribers = new Set<() => void>();

  constructor() {
    this.use(readLanguageHint());
  }

  /** Decides the language once the settings are loaded. On a first start the system's language is taken. */
  async initialize(): Promise<void> {
    try {
      this.use(await decideLanguage());
    } catch (error) {
      console.error('Failed to initialize language:', error);
      this.use('en');
    }
    pageStorage.write(LANGUAGE_HINT_STORAGE_KEY, this.currentLanguage);
  }

  setLanguage(language: Language, { persist = true } = {}): void {
    const changed = language !== this.currentLanguage;
    this.use(language);
    if (changed) for (const callback of [...this.subscribers]) callback();
    if (!persist) return;
    pageStorage.write(LANGUAGE_HINT_STORAGE_KEY, language);
    store({ language });
  }

  // Callers pass these on as plain functions, so they must not use `this`.
  readonly getLanguage = (): Language => this.currentLanguage;

  readonly t = (key: TextKey, params: Record<string, string | number> = {}): string => {
    const text = this.lookUp(key);
    return Object.entries(params).reduce(
      (filled, [name, value]) => filled.replace(`{${name}}`, () => `${value}`),
      text,
    );
  };

  readonly subscribe = (callback: () => void): (() => void) => {
    this.subscribers.add(callback);
    return () => this.subscribers.delete(callback);
  };

  private lookUp(key: TextKey): string {
    const [chinese, english] = texts[key] ?? [];
    const [current, other] = this.currentLanguage === 'zh' ? [chinese, english] : [english, chinese];
    if (current) return current;
    console.warn(`Translation missing for key: ${key} in language: ${this.currentLanguage}`);
    return other || key;
  }

  private use(language: Language): void {
    this.currentLanguage = language;
    // For glyph forms and screen readers. Rules that are tested without a page use texts too.
    if (typeof document !== 'undefined') document.documentElement.lang = language === 'zh' ? 'zh-CN' : 'en';
  }
}

export const i18nService = new I18nService();
export const { t, getLanguage } = i18nService;

/** The current language; the component is drawn again when it changes. */
export function useLanguage(): Language {
  return useSyncExternalStore(i18nService.subscribe, i18nService.getLanguage);
}

function readLanguageHint(): Language {
  try {
    const hint = localStorage.getItem(LANGUAGE_HINT_STORAGE_KEY);
    if (isLanguage(hint)) return hint;
    return navigator.language === 'zh-CN' ? 'zh' : 'en';
  } catch {
    return 'zh';
  }
}

async function decideLanguage(): Promise<Language> {
  const { language, language_initialized } = configService.getConfig();
  if (language_initialized) {
    if (isLanguage(language)) return language;
    store({ language: 'en' });
    return 'en';
  }
  if (language && language !== 'zh') {
    console.log(`[i18n] Legacy user detected with custom language: ${language}`);
    store({ language: 'en', language_initialized: true });
    return 'en';
  }
  const systemLanguage = await askSystemLanguage();
  store({ language: systemLanguage, language_initialized: true });
  return systemLanguage;
}

async function askSystemLanguage(): Promise<Language> {
  try {
    const locale = await window.desktopBridge.appInfo.getSystemLocale();
    const language = locale === 'zh-CN' ? 'zh' : 'en';
    console.log(`[i18n] First run detected. System locale: ${locale}, default language: ${language}`);
    return language;
  } catch (error) {
    console.error('Failed to get system locale:', error);
    return 'en';
  }
}

function store(change: { language: Language; language_initialized?: boolean }): void {
  configService.updateConfig(change).catch(error => console.error('Failed to save language setting:', error));
}

/** Returns a text of a catalogue in the current language, else in the other one. */
export function resolveLocalizedText(text: LocalizedText): string {
  if (typeof text === 'string') return text;
  const { en = '', zh = '' } = text;
  return i18nService.getLanguage() === 'zh' ? zh || en : en || zh;
}
