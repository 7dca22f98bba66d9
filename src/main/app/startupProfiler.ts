/**
 * Measures named phases of the start and prints them as a table. A phase runs from mark() to
 * measure() under the same name and is listed in the order of measuring. Phases may overlap or
 * leave gaps, so their shares need not add up to 100%.
 */
interface Phase {
  name: string;
  duration: number;
}

/** Returns the measured phases as a table, in milliseconds. */
export function profileTable(phases: Phase[], total: number): string {
  const milliseconds = (value: number) => `${Math.round(value)}`.padStart(7);
  const line = ({ name, duration }: Phase) => {
    const share = total > 0 ? (duration / total) * 100 : 0;
    // One sign stands for 2%. A phase of 0.4% would round to none, so at least one is drawn.
    const bar = '#'.repeat(Math.max(1, Math.round(share / 2)));
    return `  ${name.padEnd(38)} ${milliseconds(duration)}ms  ${share.toFixed(1).padStart(5)}%  ${bar}`;
  };
  const rule = '='.repeat(70);
  return [
    '',
    rule,
    '  STARTUP PERFORMANCE PROFILE',
    rule,
    ...phases.map(line),
    '-'.repeat(70),
    `  ${'TOTAL'.padEnd(38)} ${milliseconds(total)}ms`,
    rule,
    '',
  ].join('\n');
}

export class StartupProfiler {
  private readonly created = performance.now();
  private readonly marks = new Map<string, number>();
  private readonly phases: Phase[] = [];

  mark(name: string) {
    this.marks.set(name, performance.now());
  }

  measure(name: string) {
    const started = this.marks.get(name);
    if (started === undefined) return;
    this.phases.push({ name, duration: performance.now() - started });
    // Without its mark, a second measure() of the same name adds nothing until mark() is called
    // again.
    this.marks.delete(name);
  }

  elapsed() {
    // Counts from the creation of the profiler, not from the first mark, so a later summary shows
    // a larger total.
    return performance.now() - this.created;
  }

  summary() {
    return profileTable(this.phases, this.elapsed());
  }
}
