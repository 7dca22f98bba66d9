import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { cpRecursiveSync } from './copyTree';

let root: string;
const at = (...parts: string[]) => path.join(root, ...parts);
const read = (...parts: string[]) => fs.readFileSync(at(...parts), 'utf8');

beforeEach(() => {
  root = fs.mkdtempSync(path.join(os.tmpdir(), 'copy-'));
  fs.mkdirSync(at('来源/子目录'), { recursive: true });
  fs.writeFileSync(at('来源/a.txt'), 'new');
  fs.writeFileSync(at('来源/子目录/b.txt'), 'b');
  fs.symlinkSync('子目录', at('来源/link'));
});
afterEach(() => fs.rmSync(root, { recursive: true, force: true }));

test('merges into an existing tree and keeps what is there', () => {
  fs.mkdirSync(at('to'));
  fs.writeFileSync(at('to/a.txt'), 'old');
  fs.symlinkSync('nowhere', at('to/link'));
  cpRecursiveSync(at('来源'), at('to'));
  expect(read('to/a.txt')).toBe('old');
  expect(read('to/子目录/b.txt')).toBe('b');
  expect(fs.readlinkSync(at('to/link'))).toBe('子目录');
});

test('force replaces files and links', () => {
  fs.mkdirSync(at('to'));
  fs.writeFileSync(at('to/a.txt'), 'old');
  fs.symlinkSync('.', at('to/link'));
  cpRecursiveSync(at('来源'), at('to'), { force: true });
  expect(read('to/a.txt')).toBe('new');
  expect(fs.readlinkSync(at('to/link'))).toBe('子目录');
});

test('dereference copies what a link points at', () => {
  cpRecursiveSync(at('来源'), at('to'), { dereference: true });
  expect(fs.lstatSync(at('to/link')).isDirectory()).toBe(true);
  expect(read('to/link/b.txt')).toBe('b');
});

test('a missing source is an error', () => {
  expect(() => cpRecursiveSync(at('none'), at('to'))).toThrow(/ENOENT/);
});
