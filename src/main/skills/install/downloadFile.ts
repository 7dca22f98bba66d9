import fs from 'node:fs';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Fetch } from '@main/ground/fetchSecurely';
import { t } from '../texts';

const SILENCE_LIMIT_MS = 60_000;
const MAX_DOWNLOAD_BYTES = 256 * 1024 * 1024;

/** Also sent to GitHub, which refuses requests without a name. */
export const DOWNLOAD_HEADERS = { 'user-agent': 'VudizIzad-Skill-Downloader' };

interface Download {
  fetch: Fetch;
  headers?: Record<string, string>;
  /** Returns the error for an answer that is no success. */
  refused(response: Response): string | Promise<string>;
}

/** Writes what the address returns into a file. Fails if nothing arrives for a while, or far too much. */
export async function downloadFile(url: string, file: string, { fetch, headers, refused }: Download): Promise<void> {
  const controller = new AbortController();
  let isSilent = false;
  const silence = setTimeout(() => {
    isSilent = true;
    controller.abort();
  }, SILENCE_LIMIT_MS);
  let received = 0;
  const count = new Transform({
    transform(chunk: Buffer, _encoding, done) {
      silence.refresh();
      received += chunk.length;
      done(received > MAX_DOWNLOAD_BYTES ? new Error(t('skillErrDownloadTooLarge')) : null, chunk);
    },
  });
  try {
    const response = await fetch(url, { headers: { ...DOWNLOAD_HEADERS, ...headers }, signal: controller.signal });
    if (!response.ok) throw new Error(await refused(response));
    const body = response.body ? Readable.fromWeb(response.body as never) : Readable.from([]);
    await pipeline(body, count, fs.createWriteStream(file), { signal: controller.signal });
  } catch (error) {
    throw isSilent ? new Error(t('skillErrDownloadStalled')) : error;
  } finally {
    clearTimeout(silence);
    // Ends what is still open after a failure.
    controller.abort();
  }
}
