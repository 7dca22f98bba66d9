/*
 * Pins how slider positions from 0 to 1 map to token counts and back, where the slider snaps, and
 * how sizes are written.
 */
import { expect, test } from 'vitest';
import {
  CW_MARKER_STOPS,
  contextWindowToSlider,
  formatContextWindow,
  roundContextWindow,
  sliderToContextWindow,
  snapSliderValue,
} from './contextWindow';

// Positions below 0 are clamped. Half way gives 433,000 and not about a million, because the scale
// is logarithmic and stretched for small sizes.
test.each([
  [-1, 32_000],
  [0, 32_000],
  [0.25, 165_000],
  [0.5, 433_000],
  [0.75, 972_000],
  [1, 2_000_000],
])('position %d of the slider is %i tokens', (position, tokens) => {
  expect(sliderToContextWindow(position)).toBe(tokens);
});

test('markers lie where the slider gives their size, and draw it to them', () => {
  const positions = CW_MARKER_STOPS.map(({ value }) => contextWindowToSlider(value));
  expect(positions.map(position => Number(position.toFixed(4)))).toEqual([0, 0.0686, 0.295, 0.7594, 1]);
  // 0.02 is just inside the snapping distance of 0.025, while 0.5 below is far from each marker
  // and stays.
  for (const position of positions) expect(snapSliderValue(position + 0.02)).toBe(position);
  expect(snapSliderValue(0.5)).toBe(0.5);
  expect([contextWindowToSlider(1_000), contextWindowToSlider(9_000_000)]).toEqual([0, 1]);
});

// Units are used only where they lose nothing, so 1,048,576 is written out.
test.each([
  [2_000_000, '2M'],
  [1_500_000, '1500K'],
  [128_000, '128K'],
  [1_048_576, '1,048,576'],
])('%i is shown as %s', (tokens, text) => {
  expect(formatContextWindow(tokens)).toBe(text);
});

test('lists show large sizes roundly', () => {
  expect([128_000, 1_000_000, 1_050_000, 1_500_000].map(roundContextWindow)).toEqual(['128K', '1M', '1M', '1.5M']);
});
