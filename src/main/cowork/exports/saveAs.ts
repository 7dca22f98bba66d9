import path from 'node:path';
import { windowOf } from '@main/ground/windowOf';
import type { SaveAnswer } from '@shared/cowork/bridge';
import type { Page, Shell } from '@shell/types';

interface File {
  title?: string;
  /** The proposed name. */
  name: string;
  kind: string;
  extension: string;
}

/** Asks the user where to save a file, and lets `write` save it there. `write` returns the path that it has used. */
export async function saveAs(
  shell: Shell,
  page: Page,
  { title, name, kind, extension }: File,
  write: (chosen: string) => Promise<string>,
): Promise<SaveAnswer> {
  const chosen = await shell.dialogs.save({
    owner: windowOf(shell, page),
    title,
    path: path.join(shell.app.paths.downloads, name),
    filters: [{ name: kind, extensions: [extension] }],
  });
  return chosen ? { canceled: false, path: await write(chosen) } : { canceled: true };
}
