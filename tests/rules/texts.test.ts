/*
 * Holds the tables of texts against the code: no key may stand twice on one side, none may go
 * unused, and no finding of the skill scanner may lack a text. The tables are loaded as modules,
 * while the code that uses them is only searched as text.
 */
import fs from 'node:fs';
import { ALL_SECURITY_RULES } from '@main/skills/security/rules';
import { SCRIPT_ANALYSER_WARNING_MAP } from '@main/skills/security/scriptAnalyser';
import { skillFindingTexts } from '@window/texts/skillFindings';
import { expect, test } from 'vitest';

const MAIN = import.meta.glob<object>(['/src/main/*/texts.ts', '/src/shared/cowork/errors/texts.ts'], { eager: true });
/**
 * The shared error texts are in both sets, so their keys may clash with neither side's own. Each
 * set is checked by itself: a key may stand once in each.
 */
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
  // `indexOf` gives the first place of a key, so each later one is reported: a, b, a yields a.
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([]);
});

// Nothing loads these modules, but as its imports they make `vitest --changed` run this test when one of them changes.
const modules = import.meta.glob(['/src/**/*.{ts,tsx}', '!**/*.test.*', '!**/texts.ts', '!**/texts/*']);

test('every text is shown somewhere', () => {
  const code = Object.keys(modules)
    .map(file => fs.readFileSync(file.slice(1), 'utf8'))
    .join('\n');
  // Only a whole quoted word counts: 'save' names a key, 'save it' does not.
  const named = new Set(code.match(/(?<=['"`])[\w-]+(?=['"`])/g));
  // Other keys are put together: `mcpDesc_${id}`.
  const beginnings = code.match(/(?<=`)[\w-]{6,}(?=\$\{)/g) ?? [];
  // A beginning needs six characters. `mcpDesc_` vouches for all keys that start with it; one as
  // short as `msg_` is not collected.
  const isShown = (key: string) => named.has(key) || beginnings.some(beginning => key.startsWith(beginning));
  const tables = Object.values({ ...MAIN, ...WINDOW }).flatMap(module => Object.values(module));
  const keys = tables.flatMap(table => (typeof table === 'object' ? Object.keys(table) : []));
  expect(keys.length).toBeGreaterThan(1000);
  expect(keys.filter(key => !isShown(key))).toEqual([]);
});

test('the window explains everything that the scanner of skills can find', () => {
  const sources = import.meta.glob<string>('/src/main/skills/security/*.ts', {
    query: '?raw',
    import: 'default',
    eager: true,
  });
  const named =
    Object.values(sources)
      .join('\n')
      .match(/(?<=')securityFinding\w+(?=')/g) ?? [];
  // A warning kind `a-b` is looked up as `securityFindingAstscan_a_b`.
  const keys = [
    ...named,
    ...ALL_SECURITY_RULES.map(({ description }) => description),
    ...Object.keys(SCRIPT_ANALYSER_WARNING_MAP).map(kind => `securityFindingAstscan_${kind.replaceAll('-', '_')}`),
  ];
  expect(keys.length).toBeGreaterThan(40);
  expect(keys.filter(key => !(key in skillFindingTexts))).toEqual([]);
});
