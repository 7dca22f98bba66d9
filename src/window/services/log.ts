export type LogLevel = 'debug' | 'info' | 'warn' | 'error';

/** Goes to the window's console and to the main log, where a user's report finds it. */
export function log(level: LogLevel, tag: string, message: string): void {
  console[level](`[${tag}] ${message}`);
  window.desktopBridge.log?.fromRenderer(level, tag, message);
}
