/*
 * Exports real files from a fresh temporary directory and reads the archive back with a separate
 * zip library, so the result on disk is what counts. The cases cover absent and empty sources, a
 * file that grows during the export, a timeout and a target that can't be written.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { promisify } from 'node:util';
import { ensureExtension } from '@main/ground/zipFile';
import { afterEach, beforeEach, expect, test } from 'vitest';
import yauzl from 'yauzl';
import { buildLogExportFileName, exportLogsZip } from './logExport';

let directory: string;
const at = (name: string) => path.join(directory, name);

beforeEach(() => {
  directory = fs.mkdtempSync(path.join(os.tmpdir(), 'export-'));
});
afterEach(() => fs.rmSync(directory, { recursive: true }));

async function readZip(file: string): Promise<[string, string][]> {
  // With `lazyEntries`, the next entry comes only after `readEntry`, so one entry is read to its
  // end before another starts and the order is kept.
  const zip = await promisify<string, yauzl.Options, yauzl.ZipFile>(yauzl.open)(file, { lazyEntries: true });
  const open = promisify<yauzl.Entry, Readable>(zip.openReadStream.bind(zip));
  const entries: [string, string][] = [];
  return new Promise((resolve, reject) => {
    zip.on('error', reject).on('end', () => resolve(entries));
    zip.on('entry', async (entry: yauzl.Entry) => {
      entries.push([entry.fileName, await text(await open(entry))]);
      zip.readEntry();
    });
    zip.readEntry();
  });
}

test('packs what is there and names what is missing', async () => {
  fs.writeFileSync(at('main.log'), 'one\n');
  fs.writeFileSync(at('empty.log'), '');
  // `.` stands for the directory itself, which exists but is not a regular file and so has to be
  // reported.
  const entries = ['main.log', 'cowork.log', 'empty.log', '.'].map(name => ({
    archiveName: name === '.' ? 'folder' : name,
    filePath: at(name),
  }));
  const exporting = exportLogsZip({ outputPath: at('out.zip'), entries });
  // exportLogsZip has measured the files before its first `await`, so this later text must stay
  // out of the archive.
  fs.appendFileSync(at('main.log'), 'written meanwhile\n');
  expect(await exporting).toEqual({ missingEntries: ['cowork.log', 'folder'] });
  expect(await readZip(at('out.zip'))).toEqual([
    ['main.log', 'one\n'],
    ['cowork.log', ''],
    ['empty.log', ''],
    ['folder', ''],
  ]);
});

test('leaves nothing behind when it takes too long or cannot write', async () => {
  // Twenty million bytes keep the export busy for longer than the 5 ms allowed below.
  fs.writeFileSync(at('big.log'), Buffer.alloc(20_000_000, 'abcdefgh'));
  const entries = [{ archiveName: 'big.log', filePath: at('big.log') }];
  await expect(exportLogsZip({ outputPath: at('out.zip'), entries }, 5)).rejects.toThrow('Log export timed out');
  expect(fs.existsSync(at('out.zip'))).toBe(false);
  await expect(exportLogsZip({ outputPath: at('none/out.zip'), entries })).rejects.toThrow(/ENOENT/);
});

test('names', () => {
  // Months count from zero in `Date`, so 2 is March and appears as `03`.
  expect(buildLogExportFileName(new Date(2025, 2, 7, 9, 5, 3))).toBe('crubelai-logs-20250307-090503.zip');
  expect(['logs', 'logs.ZIP'].map(name => ensureExtension(name, '.zip'))).toEqual(['logs.zip', 'logs.ZIP']);
});
