import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { DIARY_END, DIARY_START } from '@shared/memory/dreaming';
import { replaceFile } from '../../sessions/files';
import { dayOf } from '../files';

const DIARY_FILE = 'DREAMS.md';
const SEPARATOR = '\n---\n';

export function readDiary(workspace: string): string {
  try {
    return readFileSync(join(workspace, DIARY_FILE), 'utf8');
  } catch {
    return '';
  }
}

/** Adds the entry at the end, where the window expects the newest. Text that the user has written around the diary stays. */
export function addDiaryEntry(workspace: string, paragraphs: readonly string[], now: Date): void {
  const text = readDiary(workspace);
  const from = text.indexOf(DIARY_START);
  const to = text.indexOf(DIARY_END, from);
  const whole = from >= 0 && to >= 0;
  const [before, inside, after] = whole
    ? [text.slice(0, from), text.slice(from + DIARY_START.length, to), text.slice(to + DIARY_END.length)]
    : [text && `${text.trimEnd()}\n\n`, '', '\n'];
  // Without two hyphens in a row, the model's text can end neither the entry nor the whole diary.
  const body = paragraphs.map(paragraph => paragraph.replaceAll(/-{2,}/g, '–')).join('\n\n');
  const entry = `\n*${dayOf(now)}*\n\n${body}\n`;
  const entries = inside.trim() ? `${inside}${SEPARATOR}${entry}` : entry;
  replaceFile(join(workspace, DIARY_FILE), `${before}${DIARY_START}${entries}${DIARY_END}${after}`);
}
