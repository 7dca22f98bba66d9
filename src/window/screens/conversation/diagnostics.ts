/** To the console and to the main log: what one needs to know when a view jumps or a page is missing. */
export function logDiagnostic(level: 'debug' | 'info' | 'warn', text: string): void {
  console[level](`[CoworkSessionDetail] ${text}`);
  window.desktopBridge.log.fromRenderer(level, 'CoworkSessionDetail', text);
}
