import { Cron } from 'croner';

/** Returns the next time of a cron expression in local time. */
export function nextMoment(expression: string, after: Date): Date | undefined {
  try {
    return new Cron(expression).nextRun(after) ?? undefined;
  } catch {
    return undefined;
  }
}
