/*
 * Writes the log lines of analytics under one shared tag.
 */
import { type LogLevel, log } from '../log';

export const writeReporterLog = (level: LogLevel, message: string, error?: unknown) =>
  log(level, 'LogReporter', message, error);
