import fs from 'node:fs';

/** Returns undefined for a missing file. Other errors are thrown. */
export function readFileIfThere(file: string): string | undefined {
  try {
    return fs.readFileSync(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
}

/**
 * Reads a file before it is rewritten. Only a missing file counts as empty, so that an unreadable one is never
 * overwritten.
 */
export const readFileBeforeWrite = (file: string) => readFileIfThere(file) ?? '';

/** Reads a file for display. Errors are only logged. */
export function readFileOrEmpty(file: string): string {
  try {
    return readFileBeforeWrite(file);
  } catch (error) {
    console.warn(`[OpenClawConfigSync] Failed to read file ${file}:`, error);
    return '';
  }
}

export const toConfigText = (value: unknown) => `${JSON.stringify(value, null, 2)}\n`;
