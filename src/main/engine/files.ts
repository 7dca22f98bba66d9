import fs from 'node:fs';
import path from 'node:path';

/** The parsed file, or null when it cannot be read or is no JSON. */
export function readJsonFile(file: string): any {
  try {
    return JSON.parse(fs.readFileSync(file, 'utf8'));
  } catch {
    return null;
  }
}

export const isDirectory = (candidate: string) =>
  fs.statSync(candidate, { throwIfNoEntry: false })?.isDirectory() ?? false;

export const findFirstExisting = (candidates: string[]) => candidates.find(candidate => fs.existsSync(candidate));

/** Replaces a file as a whole: another program may read it at any moment. A failed write leaves nothing behind. */
export function atomicWriteFile(file: string, text: string, mode?: number): void {
  fs.mkdirSync(path.dirname(file), { recursive: true });
  const temporary = `${file}.tmp-${Date.now()}`;
  try {
    fs.writeFileSync(temporary, text, { mode });
    if (mode !== undefined) fs.chmodSync(temporary, mode);
    fs.renameSync(temporary, file);
  } catch (error) {
    fs.rmSync(temporary, { force: true });
    throw error;
  }
}

/** Spares an unchanged file its time stamp. */
export function writeFileIfChanged(file: string, content: string, mode = 0o644): void {
  if (fs.existsSync(file) && fs.readFileSync(file, 'utf8') === content) return;
  atomicWriteFile(file, content, mode);
}
