import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { parseMemorySegments, segmentsToContent } from '@shared/memory/segments';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import {
  addMemoryEntry,
  appendMemoryTexts,
  deleteMemoryEntry,
  parseMemoryMd,
  readMemoryEntries,
  searchMemoryEntries,
  updateMemoryEntry,
  writeMemoryFileRaw,
} from './memoryFile';
import { migrateSqliteToMemoryMd, syncMemoryFileOnWorkspaceChange } from './memoryMoves';

let file: string;
beforeEach(() => {
  file = path.join(fs.mkdtempSync(path.join(os.tmpdir(), 'memory-')), 'MEMORY.md');
});
afterEach(() => fs.rmSync(path.dirname(file), { recursive: true }));

const read = () => fs.readFileSync(file, 'utf8');
const texts = () => readMemoryEntries(file).map(({ text }) => text);

const FILE = `# Memory
<!-- kept
- no entry
-->
## Preferences
- likes tea
- uses this:
  \`\`\`
  - code

  \`\`\`
Prose that
goes on.

\`\`\`
- no entry either
\`\`\`
# Other
- last`;

describe('the file', () => {
  test('is cut into entries and put together again without a change', () => {
    expect(parseMemoryMd(FILE).map(({ text, section }) => [text.split('\n')[0], section])).toEqual([
      ['likes tea', 'Preferences'],
      ['uses this:', 'Preferences'],
      ['last', undefined],
    ]);
    expect(segmentsToContent(parseMemorySegments(FILE).segments)).toBe(FILE);
  });

  test('keeps everything but the entry that changes', () => {
    fs.writeFileSync(file, FILE);
    const [tea] = readMemoryEntries(file);
    const coffee = updateMemoryEntry(file, tea!.id, 'likes coffee');
    expect(read()).toBe(FILE.replace('tea', 'coffee'));
    expect(coffee?.id).not.toBe(tea!.id);
    expect(fs.readFileSync(`${file}.bak`, 'utf8')).toBe(FILE);
    expect(updateMemoryEntry(file, tea!.id, 'x')).toBeNull();
  });

  test('is not replaced when it cannot be read', () => {
    fs.mkdirSync(file);
    expect(() => addMemoryEntry(file, 'x')).toThrow();
  });
});

test.each([
  ['', 'a\n\nb', '- a\n  b\n'],
  ['- x', 'a', '- x\n- a\n'],
  ['A paragraph.', '* a', 'A paragraph.\n\n* a\n'],
  ['- x\n  more\n', 'a', '- x\n  more\n- a\n'],
])('adds to %j', (before, text, after) => {
  fs.writeFileSync(file, before);
  const added = addMemoryEntry(file, text);
  expect(read()).toBe(after);
  expect(readMemoryEntries(file).at(-1)).toEqual(added);
  expect(addMemoryEntry(file, text)).toEqual(added);
  expect(read()).toBe(after);
});

test('takes nothing into an entry whose code has no end', () => {
  addMemoryEntry(file, 'uses this:\n```\ncode');
  addMemoryEntry(file, 'likes tea');
  expect(texts()).toEqual(['uses this:\n```\ncode\n```', 'likes tea']);
});

test('refuses a blank text', () => {
  expect(() => addMemoryEntry(file, ' \n ')).toThrow('Memory text is required');
  expect(fs.existsSync(file)).toBe(false);
});

test('leaves one blank line where an entry stood between two', () => {
  fs.writeFileSync(file, '- a\n\n- b\n\n- c\n');
  expect(deleteMemoryEntry(file, readMemoryEntries(file)[1]!.id)).toBe(true);
  expect(read()).toBe('- a\n\n- c\n');
  expect(deleteMemoryEntry(file, 'gone')).toBe(false);
});

test('finds entries by text and by section', () => {
  fs.writeFileSync(file, FILE);
  expect(searchMemoryEntries(file, ' PREF ')).toHaveLength(2);
  expect(searchMemoryEntries(file, 'last')).toHaveLength(1);
});

test('appends what no line says yet', () => {
  fs.writeFileSync(file, '- a\n  b\n');
  expect(appendMemoryTexts(file, ['b', 'c', 'c', ' '])).toBe(1);
  expect(texts()).toEqual(['a\nb', 'c']);
});

test('ends a raw text with a line feed', () => {
  writeMemoryFileRaw(file, 'abc');
  expect(read()).toBe('abc\n');
  writeMemoryFileRaw(file, '');
  expect(read()).toBe('');
});

test('moves the database’s memories once, and again only after a failure', () => {
  let done = false;
  const source = {
    isMigrationDone: () => done,
    getActiveMemoryTexts: () => ['a', 'b'],
    markMigrationDone: () => {
      done = true;
    },
  };
  fs.mkdirSync(file);
  expect(migrateSqliteToMemoryMd(file, source)).toBe(0);
  expect(done).toBe(false);
  fs.rmdirSync(file);
  expect(migrateSqliteToMemoryMd(file, source)).toBe(2);
  expect(migrateSqliteToMemoryMd(file, source)).toBe(0);
});

test('takes the memories along into another workspace, and leaves the old file', () => {
  const old = path.dirname(file);
  const next = path.join(old, 'next');
  expect(syncMemoryFileOnWorkspaceChange(old, next)).toEqual({ synced: false });
  fs.writeFileSync(file, '- a\n- b\n');
  expect(syncMemoryFileOnWorkspaceChange(old, old)).toEqual({ synced: false });
  expect(syncMemoryFileOnWorkspaceChange(old, next)).toEqual({ synced: true });
  expect(fs.readFileSync(path.join(next, 'MEMORY.md'), 'utf8')).toBe('- a\n- b\n');
  expect(fs.readdirSync(next)).toContain('memory');
  expect(read()).toBe('- a\n- b\n');
});
