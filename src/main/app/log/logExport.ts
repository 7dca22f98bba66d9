import fs from 'node:fs';
import path from 'node:path';
import type { PassThrough } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { log } from '@shared/app/bridge';
import { ZipFile } from 'yazl';
import type { Main } from '../types';
import { windowOf } from '../window/windowOf';
import type { LogEntry } from './logFiles';

const EXPORT_TIMEOUT_MS = 30_000;

export function registerLogExport({ shell, bridge }: Main, entries: () => LogEntry[]) {
  bridge.handleFrom(log.exportZip, 'Failed to export logs', async page => {
    const owner = windowOf(shell, page);
    if (!owner) throw new Error('Window is not available');
    try {
      const chosen = await shell.dialogs.save({
        owner,
        title: 'Export Logs',
        path: path.join(shell.app.paths.downloads, buildLogExportFileName()),
        filters: [{ name: 'Zip Archive', extensions: ['zip'] }],
      });
      if (!chosen) return { canceled: true };
      const outputPath = ensureZipFileName(chosen);
      const { missingEntries } = await exportLogsZip({ outputPath, entries: entries() });
      return { canceled: false, path: outputPath, missingEntries };
    } catch (error) {
      console.error('[LogExport] export failed:', error);
      throw error;
    }
  });
}

export function buildLogExportFileName(now = new Date()): string {
  const pad = (value: number) => `${value}`.padStart(2, '0');
  const day = `${now.getFullYear()}${pad(now.getMonth() + 1)}${pad(now.getDate())}`;
  return `crubelai-logs-${day}-${pad(now.getHours())}${pad(now.getMinutes())}${pad(now.getSeconds())}.zip`;
}

export function ensureZipFileName(file: string): string {
  return file.toLowerCase().endsWith('.zip') ? file : `${file}.zip`;
}

export async function exportLogsZip(
  { outputPath, entries }: { outputPath: string; entries: LogEntry[] },
  timeout = EXPORT_TIMEOUT_MS,
): Promise<{ missingEntries: string[] }> {
  const zip = new ZipFile();
  const missingEntries: string[] = [];
  let reading: fs.ReadStream | undefined;
  for (const { archiveName, filePath } of entries) {
    const size = regularFileSize(filePath);
    if (size === undefined) missingEntries.push(archiveName);
    if (!size) {
      zip.addBuffer(Buffer.alloc(0), archiveName);
      continue;
    }
    // The file may grow while it is read, so only read the size that was announced.
    zip.addReadStreamLazy(archiveName, done => {
      reading = fs.createReadStream(filePath, { end: size - 1 });
      done(null, reading);
    });
  }
  zip.end();

  const output = zip.outputStream as PassThrough;
  zip.on('error', error => output.destroy(error as Error));
  const signal = AbortSignal.timeout(timeout);
  try {
    await pipeline(output, fs.createWriteStream(outputPath), { signal });
  } catch (error) {
    reading?.destroy();
    await fs.promises.rm(outputPath, { force: true }).catch(() => {});
    throw signal.aborted ? new Error('Log export timed out') : error;
  }
  return { missingEntries };
}

function regularFileSize(file: string): number | undefined {
  try {
    fs.accessSync(file, fs.constants.R_OK);
    const stat = fs.statSync(file);
    return stat.isFile() ? stat.size : undefined;
  } catch {
    return undefined;
  }
}
