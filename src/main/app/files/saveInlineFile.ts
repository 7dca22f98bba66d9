import { randomInt } from 'node:crypto';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { ensureCoworkTempGitignore, findCoworkTempRoot, getCoworkTempDirPath } from '@main/cowork';
import { COWORK_TEMP_ATTACHMENTS_DIR_NAME } from '@shared/cowork/constants';
import { inferAttachmentExtension } from './mimeTypes';
import { tooLarge } from './readFiles';

const INLINE_ATTACHMENT_CAP = 64 * 1024 * 1024;
/** File names can have 255 bytes. A Chinese character needs three, and a time and a random part are added. */
const MAX_NAME_LENGTH = 70;

interface InlineFile {
  dataBase64?: unknown;
  fileName?: unknown;
  mimeType?: unknown;
  cwd?: unknown;
}

/** Saves a file that exists only in the window, for example a pasted image, so that the agent can read it. */
export async function saveInlineFile({ dataBase64, fileName, mimeType, cwd }: InlineFile): Promise<string> {
  const encoded = typeof dataBase64 === 'string' ? dataBase64.trim() : '';
  if (!encoded) throw new Error('Missing file data');
  const bytes = Buffer.from(encoded, 'base64');
  if (bytes.length === 0) throw new Error('Invalid file data');
  if (bytes.length > INLINE_ATTACHMENT_CAP) throw tooLarge(INLINE_ATTACHMENT_CAP);

  const directory = resolveInlineAttachmentDir(cwd);
  await fs.promises.mkdir(directory, { recursive: true });
  const scratch = findCoworkTempRoot(directory);
  if (scratch) ensureCoworkTempGitignore(scratch);

  const file = path.join(directory, uniqueFileName(fileName, mimeType));
  await fs.promises.writeFile(file, bytes, { flag: 'wx' });
  return file;
}

function resolveInlineAttachmentDir(cwd: unknown): string {
  const folder = typeof cwd === 'string' && cwd.trim() ? path.resolve(cwd.trim()) : undefined;
  if (folder && fs.statSync(folder, { throwIfNoEntry: false })?.isDirectory()) {
    return path.join(getCoworkTempDirPath(folder), COWORK_TEMP_ATTACHMENTS_DIR_NAME, 'manual');
  }
  return ownTempDir();
}

let tempDir = '';

/** Uses a random name, because other users could have created a folder with a known one. */
function ownTempDir(): string {
  if (!fs.existsSync(tempDir)) tempDir = fs.mkdtempSync(path.join(os.tmpdir(), 'crubelai-attachments-'));
  return tempDir;
}

function uniqueFileName(fileName: unknown, mimeType: unknown): string {
  const safe = sanitizeAttachmentName(fileName);
  const extension = inferAttachmentExtension(safe, mimeType);
  const base = path.extname(safe) ? path.basename(safe, path.extname(safe)) : safe;
  const random = Array.from({ length: 6 }, () => randomInt(36).toString(36)).join('');
  return `${base || 'attachment'}-${Date.now()}-${random}${extension}`;
}

/** Returns a name that every system accepts, or an empty text. */
function sanitizeAttachmentName(fileName: unknown): string {
  if (typeof fileName !== 'string') return '';
  const name = fileName.split(/[/\\]/).at(-1)!;
  return name
    .replace(/[\u0000-\u001f\u007f<>:"|?*]/g, '_')
    .replace(/^[\s.]+|[\s.]+$/g, '')
    .slice(-MAX_NAME_LENGTH);
}
