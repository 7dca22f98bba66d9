export type CronField =
  | { kind: 'any' }
  | { kind: 'value'; value: number }
  | { kind: 'step'; step: number }
  | { kind: 'range'; from: number; to: number }
  | { kind: 'list'; values: number[] };

/** Reads the simple forms of a field. Others, such as names and ranges with a step, return undefined. */
export function parseField(text: string): CronField | undefined {
  if (text === '*') return { kind: 'any' };
  if (/^\d+$/.test(text)) return { kind: 'value', value: Number(text) };
  const [, step] = /^\*\/(\d+)$/.exec(text) ?? [];
  if (step) return { kind: 'step', step: Number(step) };
  const [, from, to] = /^(\d+)-(\d+)$/.exec(text) ?? [];
  if (from && to) return { kind: 'range', from: Number(from), to: Number(to) };
  return /^\d+(,\d+)+$/.test(text) ? { kind: 'list', values: text.split(',').map(Number) } : undefined;
}

/** Returns the weekdays of a list of numbers and rising ranges, and nothing if there is anything else in it. */
export function parseCommaSeparated(text: string): number[] {
  const days = text.split(',').map(part => {
    const field = parseField(part.trim());
    if (field?.kind === 'value') return [field.value];
    if (field?.kind !== 'range' || field.from > field.to || field.to > 7) return [];
    return Array.from({ length: field.to - field.from + 1 }, (_, index) => field.from + index);
  });
  return days.every(part => part.length > 0) ? days.flat() : [];
}

/** Returns undefined unless there are exactly five. */
export function splitCronExpr(expr: string): [string, string, string, string, string] | undefined {
  const fields = expr.trim().split(/\s+/);
  return fields.length === 5 ? (fields as [string, string, string, string, string]) : undefined;
}

/** Sunday is 0. */
export const isWeekday = (day: number) => day >= 0 && day <= 6;
