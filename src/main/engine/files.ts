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

/** Spares an unchanged file its time stamp; a replaced one is never seen half written. */
export function writeFileIfChanged(file: string, content: string, mode = 0o644): void {
  if (fs.existsSync(file) && fs.readFileSync(file, 'utf8') === content) return;
  fs.mkdirSync(path.dirname(file), { recursive: true });
  const temporary = `${file}.${process.pid}.tmp`;
  try {
    fs.writeFileSync(temporary, content, { mode });
    fs.chmodSync(temporary, mode);
    fs.renameSync(temporary, file);
  } finally {
    fs.rmSync(temporary, { force: true });
  }
}
