import type { ShellWindow } from '@shell/types';
import { scheduleReload } from './reload';

const RETRY_MS = 3_000;

export function followDevelopmentServer({ page }: ShellWindow): void {
  const off = page.on('loaded', () => {
    off();
    page.devTools();
  });
  // The server may still be starting, or again.
  page.on('failed', () => setTimeout(() => scheduleReload('did-fail-load', page), RETRY_MS).unref());
}
