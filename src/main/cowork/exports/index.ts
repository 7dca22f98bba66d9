import { writeFile } from 'node:fs/promises';
import type { Main } from '@main/app/types';
import { ensureExtension } from '@main/ground/zipFile';
import { cowork } from '@shared/cowork/bridge';
import { hasText, trimmedText } from '@shared/cowork/text';
import {
  buildSessionDiagnosticsDefaultFileName,
  exportSessionDiagnosticsZip,
  readSessionDiagnosticsData,
} from './diagnostics';
import { capture, decodePng, savePngWithDialog } from './images';
import { saveAs } from './saveAs';

/** Saves conversations as files. The window makes texts and pictures, here they are written. */
export function registerExportRequests({
  shell,
  bridge: { handleFrom },
  store,
}: Pick<Main, 'shell' | 'bridge' | 'store'>) {
  handleFrom(cowork.exportResultImage, 'Failed to export session image', async (page, { rect, defaultFileName }) =>
    savePngWithDialog(shell, page, (await capture(page, rect)).png, defaultFileName),
  );

  handleFrom(cowork.captureImageChunk, 'Failed to capture session image chunk', async (page, { rect }) => {
    const { area, png } = await capture(page, rect);
    return { width: area.width, height: area.height, pngBase64: Buffer.from(png).toString('base64') };
  });

  handleFrom(cowork.saveResultImage, 'Failed to save session image', (page, { pngBase64, defaultFileName }) =>
    savePngWithDialog(shell, page, decodePng(pngBase64), defaultFileName),
  );

  handleFrom(cowork.exportSessionText, 'Failed to export session', (page, options) => {
    const { content, fileExtension: extension = 'md', defaultFileName: name = `session-export.${extension}` } = options;
    if (typeof content !== 'string' || !content) throw new Error('Export content is empty');
    const file = { title: 'Export Session', name, kind: extension === 'json' ? 'JSON' : 'Markdown', extension };
    return saveAs(shell, page, file, async chosen => {
      await writeFile(chosen, content);
      return chosen;
    });
  });

  handleFrom(cowork.exportSessionDiagnostics, 'Failed to export session diagnostics', (page, options) => {
    const sessionId = trimmedText(options?.sessionId);
    if (!hasText(sessionId)) throw new Error('Session id is required');
    const data = readSessionDiagnosticsData(store.getDatabase(), sessionId);
    if (!data) throw new Error('Session not found');
    const name = buildSessionDiagnosticsDefaultFileName(data.session.title, sessionId);
    return saveAs(shell, page, { name, kind: 'ZIP', extension: 'zip' }, async chosen => {
      const output = ensureExtension(chosen, '.zip');
      await exportSessionDiagnosticsZip(output, data, { appVersion: shell.app.version, exportedAt: new Date() });
      return output;
    });
  });
}
