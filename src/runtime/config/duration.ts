const UNITS_MS: Readonly<Record<string, number>> = { s: 1_000, m: 60_000, h: 3_600_000, d: 86_400_000 };

/** Returns the milliseconds of a text such as "30m". Undefined for anything else. */
export function readDuration(text: unknown): number | undefined {
  const [, amount, unit = ''] = /^(\d+)([smhd])$/.exec(String(text)) ?? [];
  return amount ? Number(amount) * UNITS_MS[unit]! : undefined;
}
