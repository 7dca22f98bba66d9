/*
 * Turns dropped, pasted or picked files into draft attachments and hands each to the add callback
 * of the Intake. Files with a path are attached by that path, and others are read in memory and
 * saved through the desktop bridge first. Failed bridge calls become undefined, so each step can
 * fall back to a simpler form of attachment, and the user sees an error only if none is left.
 */
import { getFileExtension, getFileName, isImageExtension } from '@window/services/artifacts/fileKinds';
import { t } from '@window/services/i18n';
import { showErrorToast } from '@window/services/windowEvents';
import type { CoworkDraftAttachment } from '@window/state/cowork';

export interface Intake {
  /** Otherwise pictures are attached as plain files. */
  modelSupportsImage: boolean;
  /** Where files without a path of their own are kept. */
  cwd?: string;
  add(attachment: CoworkDraftAttachment): void;
}

export const isImagePath = (path: string) => isImageExtension(getFileExtension(path));

const isPicture = (file: File) => file.type.startsWith('image/');

/** Dropped or pasted files, one after the other in their order. */
export async function takeFiles(files: readonly File[], intake: Intake): Promise<void> {
  // Waiting for each file keeps the order: side by side, a small file could overtake a large
  // picture.
  for (const file of files) {
    const path = await findPath(file);
    await (path ? takePath(path, intake) : takeData(file, intake));
  }
}

/** Files that were picked. In a browser, an archive becomes a folder. */
export async function takePaths(paths: readonly string[], intake: Intake): Promise<void> {
  for (const path of paths) await takePath(path, intake);
}

async function takePath(path: string, { modelSupportsImage, add }: Intake): Promise<void> {
  const name = getFileName(path);
  // Asked first, so a folder whose name ends like a picture is not read as one.
  if (await isDirectory(path)) {
    add({ path, name, isDirectory: true });
    return;
  }
  // A picture that cannot be read is still attached, as a plain file without a preview.
  const dataUrl = modelSupportsImage && isImagePath(path) ? await readPicture(path) : undefined;
  add(dataUrl ? { path, name, isImage: true, dataUrl } : { path, name });
}

/** A picture from the clipboard, or any file of a browser that is not on this machine. */
async function takeData(file: File, { modelSupportsImage, cwd, add }: Intake): Promise<void> {
  const dataUrl = await readData(file);
  const path = dataUrl && (await stage(file, dataUrl, cwd));
  // Decided by the MIME type, whereas takePath goes by the extension.
  const isImage = modelSupportsImage && isPicture(file);
  // A saved file is attached by its new path. A picture that could not be saved travels as its
  // data alone, under an invented path whose random part keeps two pictures of the same name
  // apart. Anything else is reported as not added.
  if (path) add({ path, name: getFileName(path), ...(isImage && { isImage, dataUrl }) });
  else if (isImage && dataUrl)
    add({ path: `inline:${file.name}:${crypto.randomUUID()}`, name: file.name, isImage, dataUrl });
  else {
    console.error(`The file "${file.name}" could not be attached.`);
    showErrorToast(t('composerFileNotAdded', { name: file.name }));
  }
}

async function findPath(file: File): Promise<string | undefined> {
  // Where the bridge lacks this function, the whole chain gives undefined and the file is taken by
  // its data.
  return window.desktopBridge.dialog.getPathForFile?.(file).catch(() => undefined);
}

async function isDirectory(path: string): Promise<boolean> {
  const answer = await window.desktopBridge.dialog.statFile(path).catch(() => undefined);
  // A failed query counts as "no folder", so the path goes on as a file.
  return !!answer?.success && answer.isDirectory;
}

async function readPicture(path: string): Promise<string | undefined> {
  const answer = await window.desktopBridge.dialog.readFileAsDataUrl(path).catch(() => undefined);
  return answer?.success ? answer.dataUrl : undefined;
}

function readData(file: File): Promise<string | undefined> {
  return new Promise(resolve => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => resolve(undefined);
    reader.readAsDataURL(file);
  });
}

async function stage(file: File, dataUrl: string, cwd?: string): Promise<string | undefined> {
  // Keeps what follows the first comma: "data:text/plain;base64,SGk=" becomes "SGk=".
  const dataBase64 = dataUrl.slice(dataUrl.indexOf(',') + 1);
  const options = { dataBase64, fileName: file.name, mimeType: file.type, cwd };
  const answer = await window.desktopBridge.dialog.saveInlineFile(options).catch(() => undefined);
  return answer?.success ? answer.path : undefined;
}
