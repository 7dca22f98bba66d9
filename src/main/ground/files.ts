import fs from 'node:fs';
import path from 'node:path';
import { isRecord, parseJson } from '@shared/json';

/** Returns null if the file can't be read or does not contain a JSON object. */
export function readJsonFile(file: string): Record<string, unknown> | null {
  try {
    const content = parseJson(fs.readFileSync(file, 'utf8'));
    return isRecord(content) ? content : null;
  } catch {
    return null;
  }
}

export const isDirectory = (candidate: string) =>
  fs.statSync(candidate, { throwIfNoEntry: false })?.isDirectory() ?? false;

export const findFirstExisting = (candidates: string[]) => candidates.find(candidate => fs.existsSync(candidate));

/**
 * Replaces the file in one step, because other programs may read it at any time. After a failure the old file remains.
 */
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

/** Keeps the modification time if nothing has changed. */
export function writeFileIfChanged(file: string, content: string, mode = 0o644): void {
  if (fs.existsSync(file) && fs.readFileSync(file, 'utf8') === content) return;
  atomicWriteFile(file, content, mode);
}

/** Replaces a directory. After a failure the old one is back. */
export function exchangeDirectory(fresh: string, target: string, old: string): void {
  const isReplaced = fs.existsSync(target);
  if (isReplaced) fs.renameSync(target, old);
  try {
    fs.renameSync(fresh, target);
  } catch (error) {
    if (isReplaced) fs.renameSync(old, target);
    throw error;
  }
}
