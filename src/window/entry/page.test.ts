// @vitest-environment happy-dom
import { readFileSync } from 'node:fs';
import { startUpTexts } from '@window/texts/startUp';
import { beforeEach, expect, test, vi } from 'vitest';

const html = readFileSync(new URL('../index.html', `file://${__filename}`), 'utf8');
/**
 * The two inline scripts are told apart by their order alone, and the pattern takes only tags
 * without attributes. Another plain script placed before them would shift both names.
 */
const [appearanceScript, textsScript] = [...html.matchAll(/<script>([\s\S]*?)<\/script>/g)].map(match => match[1]!);
const run = (script: string) => new Function(script)();
const textOf = (id: string) => document.getElementById(id)?.textContent;

beforeEach(() => {
  localStorage.clear();
  document.documentElement.className = '';
  // Stops before the first plain script tag, so each test starts from the markup as it stands
  // before the scripts have run.
  document.body.innerHTML = /<body>([\s\S]*?)<script>/.exec(html)![1]!;
});

// A stored choice beats the system: `light` stays light although the system is dark.
test.each([
  ['dark', false, 'dark'],
  ['light', true, 'light'],
  ['', true, 'dark'],
])('stored appearance "%s", dark system %s: %s', (stored, systemIsDark, expected) => {
  localStorage.setItem('crubel-theme-appearance', stored);
  vi.stubGlobal('matchMedia', () => ({ matches: systemIsDark }));
  run(appearanceScript!);
  expect(document.documentElement.className).toBe(expected);
});

test.each([
  ['zh', 0],
  ['en', 1],
] as const)('the start-up screen says in %s what the engine overlay says', (language, index) => {
  localStorage.setItem('crubel-language', language);
  run(textsScript!);
  const dots = [...document.querySelectorAll<HTMLButtonElement>('.splash-dot')];
  const tips = dots.map(dot => {
    dot.click();
    return textOf('splash-tip-text');
  });
  const shown = [textOf('splash-title'), textOf('splash-subtitle'), textOf('splash-tips-label'), ...tips];
  // Relies on the key order of `startUpTexts`: title, subtitle, label, then one tip per dot.
  expect(shown).toEqual(Object.values(startUpTexts).map(texts => texts[index]));

  dots[3]!.click();
  expect(dots.map(dot => dot.classList.contains('splash-dot-active')).indexOf(true)).toBe(3);
  expect(sessionStorage.getItem('crubel-splash-tip-index')).toBe('3');
  // Labels count from one, so the dot at index 3 ends in 4.
  expect(dots[3]!.getAttribute('aria-label')).toMatch(/ 4$/);
});
