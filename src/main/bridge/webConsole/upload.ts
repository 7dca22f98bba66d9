/*
 * Turns one multipart upload into a workspace folder named by a fresh UUID. The bytes are streamed
 * to disk first, then either described as a single file or, for a zip, unpacked into a subfolder.
 * Both steps work inside the new folder, so one recursive delete undoes whatever a failed step
 * left.
 */
import { randomUUID } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { MultipartFile } from '@fastify/multipart';
import { unpackZip } from '@main/ground/unpackZip';
import { t } from '../texts';
import { createZipEntryValidator } from './zipEntries';

const LONGEST_NAME = 180;
const ZIP_TYPES = ['application/zip', 'application/x-zip-compressed'];

export class UploadTooLarge extends Error {}

/** Stores a file in a new folder of its own, or unpacks it there. After a failure nothing remains. */
export async function storeUpload(upload: MultipartFile, uploadsRoot: string) {
  const workspaceId = randomUUID();
  const folder = path.join(uploadsRoot, workspaceId);
  try {
    // Not recursive, so the uploads folder must exist by now; the server creates it before it
    // listens.
    await fs.promises.mkdir(folder);
    // The await inside the try matters: a bare promise would reject after the catch block could
    // clean up.
    return { success: true, workspaceId, ...(await storeIn(folder, upload)) };
  } catch (error) {
    await fs.promises.rm(folder, { recursive: true, force: true });
    throw (error as NodeJS.ErrnoException).code === 'ENOSPC' ? new Error(t('uploadDiskFull')) : error;
  }
}

async function storeIn(folder: string, { file, filename, mimetype }: MultipartFile) {
  const fileName = safeUploadName(filename);
  const filePath = path.join(folder, fileName);
  await pipeline(file, fs.createWriteStream(filePath, { flags: 'wx', mode: 0o600 }));
  // The server turns off the size limit's error, so an oversized file just ends early. The flag is
  // reliable only once the stream has been read.
  if (file.truncated) throw new UploadTooLarge(t('uploadTooLarge'));

  const isZip = path.extname(fileName).toLowerCase() === '.zip' || ZIP_TYPES.includes(mimetype);
  if (!isZip) {
    const { size: sizeBytes } = await fs.promises.stat(filePath);
    return { workspacePath: folder, filePath, fileName, sizeBytes };
  }
  // A subfolder keeps the entries apart from the archive, which is deleted after unpacking.
  const workspacePath = path.join(folder, 'workspace');
  await fs.promises.mkdir(workspacePath);
  // The validator keeps running totals, so each archive needs its own.
  await unpackZip(filePath, workspacePath, createZipEntryValidator());
  await fs.promises.rm(filePath);
  return { workspacePath, fileName, extracted: true };
}

function safeUploadName(sent = ''): string {
  // 'my docs/a b.txt' becomes 'a_b.txt'. Dots are kept, which is why '.' and '..' need the
  // fallback name below, as does an empty name.
  const name = path
    .basename(sent)
    .replace(/[^A-Za-z0-9._-]/g, '_')
    .slice(0, LONGEST_NAME);
  return ['', '.', '..'].includes(name) ? 'upload.bin' : name;
}
