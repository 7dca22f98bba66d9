import { type LogLevel, log } from '../log';

/** The error stays in the window's console. */
export function writeReporterLog(level: LogLevel, message: string, error?: unknown): void {
  log(level, 'LogReporter', message);
  if (error !== undefined) console.warn(error);
}
