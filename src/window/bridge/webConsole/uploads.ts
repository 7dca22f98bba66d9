import type { FileFilter } from '@shared/app/bridge';
import { MAX_UPLOAD_BYTES } from '@shared/app/webConsole';
import { t } from '@window/services/i18n';

interface PickerOptions {
  filters?: FileFilter[];
}

interface Upload {
  workspacePath: string;
  /** Absent for archives, which are unpacked. */
  filePath?: string;
}

/** Sends a file to the program, which stores it in a new folder. */
async function uploadWorkspaceBlob(blob: Blob, fileName: string): Promise<Upload> {
  if (blob.size > MAX_UPLOAD_BYTES) throw new Error(t('webUploadTooLarge'));
  const form = new FormData();
  form.append('file', blob, fileName);
  const answer = await fetch('/api/workspaces/upload', { method: 'POST', body: form });
  const body = await answer.json().catch(() => undefined);
  if (!answer.ok || !body?.success) throw new Error(body?.error || t('webUploadFailed'));
  return body;
}

/** Takes the place of the system's dialog for folders. Returns the folder that the chosen one was copied to. */
export async function uploadBrowserDirectory() {
  const files = await pickBrowserFiles({ directory: true });
  if (files.length === 0) return { success: true, path: null };
  const size = files.reduce((sum, file) => sum + file.size, 0);
  if (size > MAX_UPLOAD_BYTES) throw new Error(t('webFolderTooLarge'));
  const entries = files.map(file => ({ name: pathInFolder(file), input: file, lastModified: file.lastModified }));
  return { success: true, path: await uploadArchive(entries) };
}

async function uploadArchive(entries: { name: string; input: Blob }[]): Promise<string> {
  const { downloadZip } = await import('client-zip');
  return (await uploadWorkspaceBlob(await downloadZip(entries).blob(), 'workspace.zip')).workspacePath;
}

/** Takes the place of the system's dialog for files. Returns the paths of the copies. */
export async function uploadBrowserFiles(options: PickerOptions | undefined, multiple: boolean): Promise<string[]> {
  const paths: string[] = [];
  for (const file of await pickBrowserFiles({ accept: filtersToAccept(options), multiple })) {
    paths.push(await uploadFile(file, file.name));
  }
  return paths;
}

/** Returns the path of the copy, or of the folder that an archive was unpacked to. */
export async function uploadFile(file: Blob, name: string): Promise<string> {
  // The program only keeps Latin letters of a file's name, but all names in an archive.
  if (/[^\0-\x7f]/.test(name) && !/\.zip$/i.test(name))
    return `${await uploadArchive([{ name, input: file }])}/${name}`;
  const { filePath, workspacePath } = await uploadWorkspaceBlob(file, name);
  return filePath ?? workspacePath;
}

/** Without the name of the chosen folder. */
export function pathInFolder({ webkitRelativePath, name }: Pick<File, 'webkitRelativePath' | 'name'>): string {
  const parts = (webkitRelativePath || name).split('/').filter(Boolean);
  return parts.length > 1 ? parts.slice(1).join('/') : name;
}

export function filtersToAccept({ filters = [] }: PickerOptions = {}): string {
  const extensions = filters.flatMap(filter => filter.extensions).map(text => text.trim().replace(/^\./, ''));
  return extensions
    .filter(Boolean)
    .map(extension => `.${extension}`)
    .join(',');
}

/** Returns an empty list if the user cancels. */
function pickBrowserFiles({ accept = '', multiple = false, directory = false }): Promise<File[]> {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', accept, multiple: multiple || directory, webkitdirectory: directory });
  input.hidden = true;
  document.body.append(input);
  return new Promise(resolve => {
    const settle = (files: File[]) => {
      input.remove();
      resolve(files);
    };
    input.onchange = () => settle([...(input.files ?? [])]);
    input.oncancel = () => settle([]);
    input.click();
  });
}
