export type LogLevel = 'debug' | 'info' | 'warn' | 'error';

/** Goes to the window's console and to the main log, where a user's report finds it. The error stays in the console. */
export function log(level: LogLevel, tag: string, message: string, error?: unknown): void {
  console[level](`[${tag}] ${message}`, ...(error === undefined ? [] : [error]));
  window.desktopBridge.log?.fromRenderer(level, tag, message);
}
