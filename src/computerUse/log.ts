import { appendFileSync, readdirSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';

const DAY_MS = 24 * 60 * 60_000;

/** Writes one line. Never pass what was typed or read on the desktop. */
export type Log = (text: string) => void;

/** Opens the daily log and removes old ones, also those of the helper. */
export function openLog(directory: string, retentionDays: number): Log {
  for (const name of readdirSync(directory)) {
    const file = join(directory, name);
    const isOld =
      /^computer-use-(js|helper)-/.test(name) && Date.now() - statSync(file).mtimeMs > retentionDays * DAY_MS;
    if (isOld) rmSync(file, { force: true });
  }
  return text => {
    const now = new Date().toISOString();
    try {
      appendFileSync(join(directory, `computer-use-js-${now.slice(0, 10)}.log`), `${now} ${text}\n`);
    } catch {
      // Without a log the tools still work.
    }
  };
}
