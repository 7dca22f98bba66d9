import { errorText } from '@shared/errorText';
import type { LogLevel } from '../log';

/** Goes to the window's console and to the main log, where a user's report finds it. */
export function logDiagnostic(level: LogLevel, message: string, error?: unknown): void {
  const line = `[CoworkService] ${message}`;
  const hasError = error !== undefined;
  if (hasError && (level === 'warn' || level === 'error')) console[level](line, error);
  else console[level](line);
  const reason = hasError ? ` error=${errorText(error)}` : '';
  window.desktopBridge.log?.fromRenderer(level, 'CoworkService', message + reason);
}
