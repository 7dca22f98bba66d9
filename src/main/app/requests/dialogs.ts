/*
 * Lets a page open the system's pickers and message boxes, and read, save or preview files. The
 * pickers share `pick`, which ties each dialog to the window of the asking page. Reading and
 * thumbnails go to the file helpers through `handle`, with a text for failures.
 */
import type { MainBridge } from '@main/bridge';
import { failure } from '@main/ground/failure';
import { runCommand } from '@main/ground/runCommand';
import { windowOf } from '@main/ground/windowOf';
import { dialog, type FileFilter } from '@shared/app/bridge';
import type { Page, Shell } from '@shell/types';
import { readFileAsDataUrl, readTextFile, statFile } from '../files/readFiles';
import { saveInlineFile } from '../files/saveInlineFile';
import { generateThumbnail } from '../files/thumbnail';

interface PickerOptions {
  title?: string;
  filters?: FileFilter[];
}

/** Opens dialogs and reads files for the window. */
export function registerDialogRequests({ answer, answerFrom, handle }: MainBridge, shell: Shell) {
  // `options` can be missing, as it is for directories; title and filters are then undefined.
  const pick = (page: Page, kind: 'file' | 'files' | 'directory', options?: PickerOptions) =>
    shell.dialogs.open({ owner: windowOf(shell, page), kind, title: options?.title, filters: options?.filters });

  answerFrom(dialog.selectDirectory, async page => {
    // An empty list of picks becomes a null path, still with `success: true`, so the page has to
    // test the path to see whether something was chosen.
    const [path = null] = await pick(page, 'directory');
    return { success: true, path };
  });
  answerFrom(dialog.selectFile, async (page, options) => {
    const [path = null] = await pick(page, 'file', options);
    return { success: true, path };
  });
  answerFrom(dialog.selectFiles, async (page, options) => {
    // Here the whole list goes back, and no choice is an empty list instead of null.
    return { success: true, paths: await pick(page, 'files', options) };
  });
  answerFrom(dialog.showMessageBox, (page, options) =>
    shell.dialogs.message({
      owner: windowOf(shell, page),
      type: options?.type ?? 'warning',
      title: options?.title ?? '',
      message: options?.message ?? '',
      buttons: ['OK'],
    }),
  );

  handle(dialog.readFileAsDataUrl, 'Failed to read file', readFileAsDataUrl);
  handle(dialog.readTextFile, 'Failed to read file', readTextFile);
  handle(dialog.statFile, 'Failed to read file', statFile);
  handle(dialog.generateThumbnail, 'Failed to generate thumbnail', path => generateThumbnail(path, runCommand));
  // Catches for itself because the page gets a `path` in both outcomes: a failure carries `path:
  // null` beside the error.
  answer(dialog.saveInlineFile, async options => {
    try {
      return { success: true, path: await saveInlineFile(options ?? {}) };
    } catch (error) {
      return { ...failure(error, 'Failed to save inline file'), path: null };
    }
  });
}
