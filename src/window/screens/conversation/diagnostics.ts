import { type LogLevel, log } from '@window/services/log';

/** What one needs to know when a view jumps or a page is missing. */
export const logDiagnostic = (level: LogLevel, text: string) => log(level, 'CoworkSessionDetail', text);
