import fs from 'node:fs';
import type { PassThrough } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ZipFile } from 'yazl';

const TIMEOUT_MS = 30_000;

/** Appends the extension, such as ".zip", unless the file has it in whatever letters. */
export const ensureExtension = (file: string, extension: string) =>
  file.toLowerCase().endsWith(extension) ? file : `${file}${extension}`;

/** Writes an archive whose entries are complete. After a failure no file remains. `tooLate` is the error of a time-out. */
export async function writeZipFile(
  zip: ZipFile,
  outputPath: string,
  tooLate: string,
  timeout = TIMEOUT_MS,
): Promise<void> {
  const output = zip.outputStream as PassThrough;
  zip.on('error', error => output.destroy(error as Error));
  const signal = AbortSignal.timeout(timeout);
  try {
    await pipeline(output, fs.createWriteStream(outputPath), { signal });
  } catch (error) {
    await fs.promises.rm(outputPath, { force: true }).catch(() => {});
    throw signal.aborted ? new Error(tooLate) : error;
  }
}
