/*
 * Checks that a valid presentation is normalised and completed, that a flaw in any tested part
 * refuses the whole, and that colours are read and compared correctly.
 */
import { expect, test } from 'vitest';
import { getSkinColorContrast, normalizeHexColor } from './color';
import { parseSkinPresentation } from './presentation';

/**
 * Mixes upper case, short and long forms on purpose, so that the first test can see them
 * normalised. The contrasts are sufficient, so a refusal below comes from the change made in that
 * case.
 */
const palette = {
  canvas: '#0B1020',
  panel: '#121a30',
  panelRaised: '#1a2340',
  accent: '#7cc4ff',
  accentForeground: '#000',
  accentAlt: '#ffd27c',
  foreground: '#fff',
  muted: '#a0aac0',
  border: '#223',
};
/**
 * `more` comes last and can therefore replace the mode or the palette.
 */
const skin = (more: object = {}) => ({ mode: 'immersive_shell', palette, ...more });

test('normalises the palette and derives the appearance', () => {
  // Both values lie on the limits, which are allowed.
  const art = { focusX: 1, focusY: 0 };
  const effects = { particleDensity: 'sparse' };
  const parsed = parseSkinPresentation(skin({ art, effects }));
  expect(parsed).toMatchObject({ preferredAppearance: 'dark', art, effects });
  expect(parsed?.palette).toMatchObject({ canvas: '#0b1020', accentForeground: '#000000', border: '#222233' });
});

// For the surface "#777", white text reaches a contrast of about 4.48, just below the required
// 4.5. Art that is null is refused because the key is present, and a focus needs both coordinates.
test.each([
  ['no mode', { palette }],
  ['a foreign key', skin({ css: 'x' })],
  ['a tenth colour', skin({ palette: { ...palette, glow: '#fff' } })],
  ['a missing colour', skin({ palette: { ...palette, border: undefined } })],
  ['text that is hard to read on one surface', skin({ palette: { ...palette, panelRaised: '#777' } })],
  ['text that is hard to read on the accent', skin({ palette: { ...palette, accentForeground: '#fff' } })],
  ['the other appearance', skin({ preferredAppearance: 'light' })],
  ['a focus outside the picture', skin({ art: { focusX: 1.01, focusY: 0 } })],
  ['half a focus', skin({ art: { focusX: 1 } })],
  ['art that is null', skin({ art: null })],
  ['effects without density', skin({ effects: {} })],
  ['a list', [skin()]],
])('refuses %s', (_, value) => {
  expect(parseSkinPresentation(value)).toBeNull();
});

test('takes short and long colours and nothing else', () => {
  expect(['#AbC', '#A1b2C3', 'red', '#abcd', '#ggg', 7].map(normalizeHexColor)).toEqual([
    '#aabbcc',
    '#a1b2c3',
    ...Array(4).fill(undefined),
  ]);
  expect(getSkinColorContrast('#ffffff', '#000000')).toBeCloseTo(21);
  // The expected value is rounded, so two decimal places are compared.
  expect(getSkinColorContrast('#777777', '#ffffff')).toBeCloseTo(4.48, 2);
});
