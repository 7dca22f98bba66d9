/*
 * Guards two properties of the theme list: the colours of each theme contrast enough to be read,
 * and the classic themes come first for their appearance. Contrast is computed as in WCAG, from
 * the relative luminance of two colours.
 */
import { expect, test } from 'vitest';
import { allThemes, type ThemeToken } from './themes';

const luminance = (colour: string) => {
  // Takes the three pairs of hex digits after the `#` and makes each linear before weighting, so
  // black gives 0 and white 1.
  const [red, green, blue] = [1, 3, 5].map(at => {
    const part = Number.parseInt(colour.slice(at, at + 2), 16) / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
};

const contrast = (a: string, b: string) => {
  // Sorted so that the order of the arguments doesn't matter. Black and white give 1.05 / 0.05 =
  // 21.
  const [light, dark] = [luminance(a), luminance(b)].sort((x, y) => y - x);
  return (light! + 0.05) / (dark! + 0.05);
};

test.each(allThemes)('$meta.id can be read', ({ tokens }) => {
  const grounds: ThemeToken[] = ['background', 'surface', 'surface-raised', 'surface-hover'];
  const required: [ThemeToken, ThemeToken[], number][] = [
    ['text-primary', grounds, 7],
    ['text-secondary', grounds, 4.5],
    ['text-muted', grounds, 4.5],
    ['primary', grounds, 4.5],
    ['success', grounds, 4.5],
    ['warning', grounds, 4.5],
    ['danger', grounds, 4.5],
    ['primary-foreground', ['primary', 'danger'], 4.5],
    ['focus', grounds, 3],
  ];
  // Collects all failing pairs by name, so a broken theme shows every colour to correct at once.
  const tooWeak = required.flatMap(([text, on, least]) =>
    on.filter(ground => contrast(tokens[text], tokens[ground]) < least).map(ground => `${text} on ${ground}`),
  );
  expect(tooWeak).toEqual([]);
});

test('the classic themes stand in for their appearance', () => {
  const first = (appearance: string) => allThemes.find(theme => theme.meta.appearance === appearance)?.meta.id;
  expect([first('light'), first('dark')]).toEqual(['classic-light', 'classic-dark']);
});
