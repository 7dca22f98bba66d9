import { failure } from '@main/ground/failure';
import { runCommand } from '@main/ground/runCommand';
import { DialogIpc } from '@shared/app/channels';
import type { Filter, Page, Shell } from '@shell/types';
import type { MainBridge } from '../../bridge';
import { readFileAsDataUrl, readTextFile, statFile } from '../files/readFiles';
import { saveInlineFile } from '../files/saveInlineFile';
import { generateThumbnail } from '../files/thumbnail';
import { windowOf } from '../window/windowOf';

interface PickerOptions {
  title?: string;
  filters?: Filter[];
}

/** Dialogs and files for the window, which can reach neither itself. */
export function registerDialogRequests({ registerHandler }: MainBridge, shell: Shell) {
  const pick = (sender: Page, kind: 'file' | 'files' | 'directory', options?: PickerOptions) =>
    shell.dialogs.open({ owner: windowOf(shell, sender), kind, title: options?.title, filters: options?.filters });

  registerHandler('dialog:selectDirectory', async ({ sender }) => {
    const [path = null] = await pick(sender, 'directory');
    return { success: true, path };
  });
  registerHandler('dialog:selectFile', async ({ sender }, options) => {
    const [path = null] = await pick(sender, 'file', options);
    return { success: true, path };
  });
  registerHandler('dialog:selectFiles', async ({ sender }, options) => {
    return { success: true, paths: await pick(sender, 'files', options) };
  });
  registerHandler('dialog:showMessageBox', ({ sender }, options) =>
    shell.dialogs.message({
      owner: windowOf(shell, sender),
      type: options?.type ?? 'warning',
      title: options?.title ?? '',
      message: options?.message ?? '',
      buttons: ['OK'],
    }),
  );

  const registerFileRequest = (channel: string, answer: (argument: any) => Promise<object>, otherwise: string) =>
    registerHandler(channel, async (_event, argument) => {
      try {
        return { success: true, ...(await answer(argument)) };
      } catch (error) {
        return failure(error, otherwise);
      }
    });

  registerFileRequest('dialog:readFileAsDataUrl', readFileAsDataUrl, 'Failed to read file');
  registerFileRequest(DialogIpc.ReadTextFile, readTextFile, 'Failed to read file');
  registerFileRequest(DialogIpc.StatFile, statFile, 'Failed to read file');
  registerFileRequest(
    'dialog:generateThumbnail',
    filePath => generateThumbnail(filePath, runCommand),
    'Failed to generate thumbnail',
  );
  registerHandler('dialog:saveInlineFile', async (_event, options) => {
    try {
      return { success: true, path: await saveInlineFile(options ?? {}) };
    } catch (error) {
      return { ...failure(error, 'Failed to save inline file'), path: null };
    }
  });
}
