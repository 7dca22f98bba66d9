import fs from 'node:fs';
import path from 'node:path';

/** Replaces a file as a whole: the runtime may read it at any moment. A failed write leaves nothing behind. */
export function atomicWriteFile(file: string, text: string, mode?: number) {
  fs.mkdirSync(path.dirname(file), { recursive: true });
  const temporary = `${file}.tmp-${Date.now()}`;
  try {
    fs.writeFileSync(temporary, text, { mode });
    fs.renameSync(temporary, file);
  } catch (error) {
    fs.rmSync(temporary, { force: true });
    throw error;
  }
}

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
