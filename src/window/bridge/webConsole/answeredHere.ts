import { MAX_CALL_BYTES } from '@shared/app/webConsole';
import type { DesktopBridge } from '@shared/bridge/table';
import { uploadBrowserDirectory, uploadBrowserFiles, uploadFile } from './uploads';

/** A browser may ask where to save a file before it reads it. */
const DOWNLOAD_MS = 60_000;

/** Members that a browser's page answers by itself, because they concern this browser and not the desktop. */
export const ANSWERED_HERE: Record<string, (...args: any[]) => unknown> = {
  'log.fromRenderer': (level, tag, message) => console.debug(`[${tag}][${level}] ${message}`),
  'appInfo.relaunch': async () => location.reload(),
  'cowork.notifyOpenSessionFromNotificationReady': async () => {},
  'cowork.exportSessionText': async ({ content, defaultFileName = 'session.txt' }) => {
    const link = document.createElement('a');
    link.href = URL.createObjectURL(new Blob([content]));
    link.download = defaultFileName;
    link.click();
    setTimeout(() => URL.revokeObjectURL(link.href), DOWNLOAD_MS);
    return { success: true, canceled: false, path: defaultFileName };
  },
  'appUpdate.checkNow': async () => ({ success: true, state: { status: 'idle' } }),
  'skin.getActive': async () => ({ success: true, activeSkin: null }),
  'skin.list': async () => ({ success: true, skins: [] }),
  'window.isMaximized': async () => false,
  'shell.openExternal': async url => {
    if (url) window.open(url, '_blank', 'noopener,noreferrer');
    return { success: !!url };
  },
  'clipboard.writeText': async text => {
    await navigator.clipboard.writeText(text ?? '');
    return { success: true };
  },
  'dialog.selectDirectory': uploadBrowserDirectory,
  'dialog.selectFile': async options => {
    const [path = null] = await uploadBrowserFiles(options, false);
    return { success: true, path };
  },
  'dialog.selectFiles': async options => ({ success: true, paths: await uploadBrowserFiles(options, true) }),
};

type SaveInlineFile = DesktopBridge['dialog']['saveInlineFile'];
export type InlineFile = Parameters<SaveInlineFile>[0];

/** Files that are too large for a call are uploaded. */
export async function saveInlineFile(file: InlineFile, send: SaveInlineFile): ReturnType<SaveInlineFile> {
  const { dataBase64, fileName = 'attachment', mimeType = '' } = file;
  if (dataBase64.length < MAX_CALL_BYTES - 4_096) return send(file);
  const characters = atob(dataBase64);
  const bytes = new Uint8Array(characters.length).map((_, index) => characters.charCodeAt(index));
  return { success: true, path: await uploadFile(new Blob([bytes], { type: mimeType }), fileName) };
}
