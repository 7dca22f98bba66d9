const UNITS = [
  { seconds: 86_400, name: 'd' },
  { seconds: 3_600, name: 'h' },
  { seconds: 60, name: 'm' },
];

/** In the largest unit that fits: "59s", "2h". */
export function formatDuration(from: number, to: number): string {
  const seconds = Math.floor(Math.max(0, to - from) / 1000);
  const unit = UNITS.find(unit => seconds >= unit.seconds);
  return unit ? `${Math.floor(seconds / unit.seconds)}${unit.name}` : `${seconds}s`;
}
