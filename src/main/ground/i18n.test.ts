import { afterEach, expect, test } from 'vitest';
import { setLanguage, translator } from './i18n';

const t = translator({ greeting: ['你好 {name}', 'Hello {name}, {name}'] });

afterEach(() => setLanguage('zh'));

test.each([
  ['zh', { name: 'A' }, '你好 A'],
  ['en', { name: 3 }, 'Hello 3, {name}'],
  ['en', { name: '$&$1' }, 'Hello $&$1, {name}'],
  ['en', { other: 1 }, 'Hello {name}, {name}'],
] as const)('%s %j', (language, params, expected) => {
  setLanguage(language);
  expect(t('greeting', params)).toBe(expected);
});
