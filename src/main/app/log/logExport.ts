/*
 * Saves log files as one zip archive at a place the user chooses. The handler asks for the path
 * first and collects the entries only after that, so the list is fresh when packing starts.
 * exportLogsZip then opens the sources lazily, one after another, and returns the names of those
 * it could not use, which the handler passes on to the page.
 */
import fs from 'node:fs';
import path from 'node:path';
import { formatFileStamp } from '@main/ground/localTime';
import { windowOf } from '@main/ground/windowOf';
import { ensureExtension, writeZipFile } from '@main/ground/zipFile';
import { log } from '@shared/app/bridge';
import { ZipFile } from 'yazl';
import type { Main } from '../types';
import type { LogEntry } from './logFiles';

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
      // The user may type a name without an extension: `logs` becomes `logs.zip`, while `logs.ZIP`
      // stays.
      const outputPath = ensureExtension(chosen, '.zip');
      const { missingEntries } = await exportLogsZip({ outputPath, entries: entries() });
      return { canceled: false, path: outputPath, missingEntries };
    } catch (error) {
      console.error('[LogExport] export failed:', error);
      throw error;
    }
  });
}

export const buildLogExportFileName = (now = new Date()) => `crubelai-logs-${formatFileStamp(now)}.zip`;

export async function exportLogsZip(
  { outputPath, entries }: { outputPath: string; entries: LogEntry[] },
  timeout?: number,
): Promise<{ missingEntries: string[] }> {
  const zip = new ZipFile();
  const missingEntries: string[] = [];
  let reading: fs.ReadStream | undefined;
  for (const { archiveName, filePath } of entries) {
    const size = regularFileSize(filePath);
    if (size === undefined) missingEntries.push(archiveName);
    // Covers both an unusable file and an empty one. An empty file must not reach the stream
    // below, where `end` would be -1.
    if (!size) {
      zip.addBuffer(Buffer.alloc(0), archiveName);
      continue;
    }
    // The file may grow while it is read, so only read the size that was announced.
    zip.addReadStreamLazy(archiveName, done => {
      // `end` is inclusive, so a file of 4 bytes is read up to position 3.
      reading = fs.createReadStream(filePath, { end: size - 1 });
      done(null, reading);
    });
  }
  zip.end();

  try {
    await writeZipFile(zip, outputPath, 'Log export timed out', timeout);
  } finally {
    // After a timeout or a write error the last opened source may still be in use, so its file
    // handle is released here.
    reading?.destroy();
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
