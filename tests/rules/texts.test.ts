import { expect, test } from 'vitest';

const MAIN = import.meta.glob<object>(['/src/main/*/texts.ts', '/src/shared/cowork/errors/texts.ts'], { eager: true });
const WINDOW = import.meta.glob<object>(
  ['/src/window/texts/*.ts', '!**/index.ts', '/src/shared/cowork/errors/texts.ts'],
  { eager: true },
);

// Tables are merged by their users: there the later one would win without a word.
test.each([
  ['main process', MAIN],
  ['window', WINDOW],
])('a text key of the %s stands in one table only', (_, modules) => {
  const tables = Object.values(modules).flatMap(module => Object.values(module).filter(it => typeof it === 'object'));
  expect(tables.length).toBeGreaterThan(3);
  const keys = tables.flatMap(table => Object.keys(table));
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([]);
});
