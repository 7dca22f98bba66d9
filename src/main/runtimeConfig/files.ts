import fs from 'node:fs';

/** Undefined for a missing file; any other failure is passed on. */
export function readFileIfThere(file: string): string | undefined {
  try {
    return fs.readFileSync(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
}

/** The text of a file that is about to be rewritten. Only a missing one is empty: what cannot be read is not replaced. */
export const readFileBeforeWrite = (file: string) => readFileIfThere(file) ?? '';

/** The text of a file that only gets looked at. */
export function readFileOrEmpty(file: string): string {
  try {
    return readFileBeforeWrite(file);
  } catch (error) {
    console.warn(`[OpenClawConfigSync] Failed to read file ${file}:`, error);
    return '';
  }
}

export const toConfigText = (value: unknown) => `${JSON.stringify(value, null, 2)}\n`;
