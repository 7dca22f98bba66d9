import { getLanguage } from '@window/services/i18n';
import { CW_MAX, CW_MIN } from '@window/services/providers/modelEntries';

/** Spreads the small sizes, where most models lie, over more of the slider. */
const CW_SCALE_EXP = 1.5;
const CW_SNAP_THRESHOLD = 0.025;
export const CW_SLIDER_THUMB_SIZE = 14;

export const CW_MARKER_STOPS = [
  { label: '32K', value: 32_000 },
  { label: '64K', value: 64_000 },
  { label: '200K', value: 200_000 },
  { label: '1M', value: 1_000_000 },
  { label: '2M', value: 2_000_000 },
];

const LOG_MIN = Math.log(CW_MIN);
const LOG_RANGE = Math.log(CW_MAX) - LOG_MIN;
const within0To1 = (value: number) => Math.min(1, Math.max(0, value));

/** Position 0 to 1 on the slider, to tokens in whole thousands. */
export function sliderToContextWindow(position: number): number {
  const share = within0To1(position) ** (1 / CW_SCALE_EXP);
  return Math.round(Math.exp(LOG_MIN + share * LOG_RANGE) / 1000) * 1000;
}

/** Sizes outside the slider's range are shown at its end. */
export function contextWindowToSlider(tokens: number): number {
  return within0To1((Math.log(tokens) - LOG_MIN) / LOG_RANGE) ** CW_SCALE_EXP;
}

export function snapSliderValue(position: number): number {
  const markers = CW_MARKER_STOPS.map(({ value }) => contextWindowToSlider(value));
  return markers.find(marker => Math.abs(marker - position) < CW_SNAP_THRESHOLD) ?? position;
}

/** Where the thumb's centre lies on the track: at both ends the thumb stays inside. */
export function sliderThumbCenterPosition(position: number): string {
  return `calc(${position * 100}% + ${(0.5 - position) * CW_SLIDER_THUMB_SIZE}px)`;
}

/** Shortens sizes from a million on, which lists show: 1,050,000 is "1M". */
export const roundContextWindow = (tokens: number): string =>
  tokens < 1_000_000 ? formatContextWindow(tokens) : `${Math.floor(tokens / 100_000) / 10}M`;

export function formatContextWindow(tokens: number): string {
  if (tokens >= 1_000_000 && tokens % 1_000_000 === 0) return `${tokens / 1_000_000}M`;
  if (tokens >= 1_000 && tokens % 1_000 === 0) return `${tokens / 1_000}K`;
  return tokens.toLocaleString(getLanguage());
}
