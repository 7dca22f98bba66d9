import { Cron } from 'croner';

/** The first moment after `after` that a cron expression means, by the clock of this computer. */
export function nextMoment(expression: string, after: Date): Date | undefined {
  try {
    return new Cron(expression).nextRun(after) ?? undefined;
  } catch {
    return undefined;
  }
}
