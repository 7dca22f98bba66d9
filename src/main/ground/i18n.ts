import { texts } from '@main/app/texts';

export type Language = 'zh' | 'en';

let current: Language = 'zh';

export function setLanguage(language: Language) {
  current = language;
}

export function getLanguage(): Language {
  return current;
}

/** The text of a key in the current language, else in the other one, else the key itself. */
export function t(key: string, params: Record<string, string | number> = {}): string {
  const [chinese, english] = texts[key] ?? [];
  const text = (current === 'zh' ? (chinese ?? english) : (english ?? chinese)) ?? key;
  return Object.entries(params).reduce((filled, [name, value]) => filled.replace(`{${name}}`, () => `${value}`), text);
}
