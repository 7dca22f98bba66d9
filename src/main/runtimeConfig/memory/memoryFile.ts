import { createHash } from 'node:crypto';
import fs from 'node:fs';
import { atomicWriteFile } from '@main/ground/files';
import type { CoworkMemoryEntry } from '@shared/cowork/records';
import {
  appendBlocksToContent,
  lineText,
  type MemorySegment,
  type MemoryText,
  makeEntrySegment,
  parseMemorySegments,
  segmentsToContent,
  serializeEntryLines,
} from '@shared/memory/segments';
import { readFileBeforeWrite } from '../files';

const LOG = '[OpenClawMemory]';
const short = (text: string, chars = 40) => text.slice(0, chars);

const fingerprint = (text: string) => createHash('sha256').update(text).digest('hex');
const withId = (entry: MemoryText): CoworkMemoryEntry => ({ id: fingerprint(entry.text), ...entry });

export function parseMemoryMd(text: string): CoworkMemoryEntry[] {
  const entries = new Map<string, MemoryText>();
  for (const { entry } of parseMemorySegments(text).segments) {
    if (entry && !entries.has(entry.text)) entries.set(entry.text, entry);
  }
  return [...entries.values()].map(withId);
}

/** Fails for a file that cannot be read: it must not look like an empty one. */
export const readMemoryEntries = (file: string) => parseMemoryMd(readFileBeforeWrite(file));

export function searchMemoryEntries(file: string, query: string): CoworkMemoryEntry[] {
  const wanted = query.trim().toLowerCase();
  const entries = readMemoryEntries(file);
  if (!wanted) return entries;
  const found = entries.filter(({ text, section }) => `${text}\n${section ?? ''}`.toLowerCase().includes(wanted));
  console.info(`${LOG} searchMemoryEntries: ${found.length} matches`);
  return found;
}

export function addMemoryEntry(file: string, text: string): CoworkMemoryEntry {
  const lines = serializeEntryLines(text);
  const current = readFileBeforeWrite(file);
  const { segments, trailingSection } = parseMemorySegments(current);
  const added = withId(makeEntrySegment(lines, trailingSection).entry!);
  const same = segments.find(({ entry }) => entry?.text === added.text)?.entry;
  if (same) {
    console.info(`${LOG} addMemoryEntry: duplicate skipped`, short(added.id, 8));
    return withId(same);
  }
  writeMemory(file, current, appendBlocksToContent(current, [lines]));
  console.info(`${LOG} addMemoryEntry: added`, short(added.id, 8));
  return added;
}

/** Returns null for an unknown id. The id changes with the text. */
export function updateMemoryEntry(file: string, id: string, newText: string): CoworkMemoryEntry | null {
  const lines = serializeEntryLines(newText);
  const current = readFileBeforeWrite(file);
  const { segments } = parseMemorySegments(current);
  const index = indexOfEntry(segments, id);
  const old = segments[index]?.entry;
  if (!old) {
    console.info(`${LOG} updateMemoryEntry: entry not found`);
    return null;
  }
  const updated = makeEntrySegment(lines, old.section);
  if (updated.entry!.text === old.text) return withId(old);
  writeMemory(file, current, segmentsToContent(segments.with(index, updated)));
  console.info(`${LOG} updateMemoryEntry: updated`, short(id, 8));
  return withId(updated.entry!);
}

export function deleteMemoryEntry(file: string, id: string): boolean {
  const current = readFileBeforeWrite(file);
  const { segments } = parseMemorySegments(current);
  const index = indexOfEntry(segments, id);
  if (index === -1) {
    console.info(`${LOG} deleteMemoryEntry: entry not found`);
    return false;
  }
  const [before, after] = [segments[index - 1], segments[index + 1]];
  if (isVerbatim(before) && isVerbatim(after) && !before.lines.at(-1)!.trim() && !after.lines[0]!.trim()) {
    before.lines.pop();
  }
  writeMemory(file, current, segmentsToContent(segments.toSpliced(index, 1)));
  console.info(`${LOG} deleteMemoryEntry: removed`, short(id, 8));
  return true;
}

const indexOfEntry = (segments: MemorySegment[], id: string) =>
  segments.findIndex(({ entry }) => entry && fingerprint(entry.text) === id);

const isVerbatim = (segment: MemorySegment | undefined): segment is MemorySegment => segment?.kind === 'verbatim';

/** Throws if the file can't be read, because an editor must not show it as empty. */
export const readMemoryFileRaw = (file: string) => readFileBeforeWrite(file);

export function writeMemoryFileRaw(file: string, text: string) {
  writeMemory(file, readFileBeforeWrite(file), text === '' || text.endsWith('\n') ? text : `${text}\n`);
  console.info(`${LOG} writeMemoryFileRaw: wrote ${text.length} characters to ${file}`);
}

/** Adds texts that the file does not contain yet. Returns their number. */
export function appendMemoryTexts(file: string, texts: string[]): number {
  const current = readFileBeforeWrite(file);
  const known = collectExistingTexts(parseMemorySegments(current).segments);
  const blocks: string[][] = [];
  for (const text of texts) {
    if (!text.trim()) continue;
    const lines = serializeEntryLines(text);
    const added = makeEntrySegment(lines).entry?.text;
    if (!added || known.has(added)) continue;
    known.add(added);
    blocks.push(lines);
  }
  if (blocks.length) writeMemory(file, current, appendBlocksToContent(current, blocks));
  return blocks.length;
}

function collectExistingTexts(segments: MemorySegment[]): Set<string> {
  const entries = segments.filter(({ kind }) => kind === 'entry');
  const lines = entries.flatMap(segment => segment.lines.map(lineText)).filter(Boolean);
  return new Set([...entries.flatMap(({ entry }) => entry?.text ?? []), ...lines]);
}

function writeMemory(file: string, current: string, next: string) {
  ensureBackup(file, current);
  // The runtime may read the file at any time.
  atomicWriteFile(file, next);
}

/** Saves the original file before the first change. */
function ensureBackup(file: string, current: string) {
  const backup = `${file}.bak`;
  if (!current.trim() || fs.existsSync(backup)) return;
  try {
    atomicWriteFile(backup, current); // half a copy would never be replaced by a whole one
    console.info(`${LOG} ensureBackup: snapshot saved to ${backup}`);
  } catch (error) {
    console.warn(`${LOG} ensureBackup: failed —`, error);
  }
}
