export type Language = 'zh' | 'en';

/** Key to text. A parameter stands in the text as `{name}`. */
export type Texts<Key extends string = string> = Record<Key, readonly [chinese: string, english: string]>;

type Translate<Key> = (key: Key, params?: Record<string, string | number>) => string;

let current: Language = 'zh';

export function setLanguage(language: Language) {
  current = language;
}

export function getLanguage(): Language {
  return current;
}

/** Each domain builds its own `t` from the texts it uses, so a key that it does not have is a compile error. */
export function translator<Key extends string>(texts: Texts<Key>): Translate<Key> {
  return (key, params = {}) => {
    const text = texts[key][current === 'zh' ? 0 : 1];
    return Object.entries(params).reduce(
      (filled, [name, value]) => filled.replace(`{${name}}`, () => `${value}`),
      text,
    );
  };
}
