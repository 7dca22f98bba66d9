import { afterEach, expect, test, vi } from 'vitest';
import { setLanguage, t } from './i18n';

vi.mock('@main/app/texts', () => ({
  texts: {
    both: ['你好 {name}', 'Hello {name}, {name}'],
    chineseOnly: ['中文'],
    englishEmpty: ['中文', ''],
  },
}));

afterEach(() => setLanguage('zh'));

test.each([
  ['zh', 'both', { name: 'A' }, '你好 A'],
  ['en', 'both', { name: 3 }, 'Hello 3, {name}'],
  ['en', 'both', { name: '$&$1' }, 'Hello $&$1, {name}'],
  ['en', 'both', { other: 1 }, 'Hello {name}, {name}'],
  ['en', 'chineseOnly', {}, '中文'],
  ['en', 'englishEmpty', {}, ''],
  ['en', 'missing', { a: 1 }, 'missing'],
] as const)('%s %s %j', (language, key, params, expected) => {
  setLanguage(language);
  expect(t(key, params as Record<string, string | number>)).toBe(expected);
});
