/*
 * Puts text or a picture on the system clipboard, the picture coming from a file on disk or from a
 * data URL that is decoded here.
 */
import fs from 'node:fs';
import type { MainBridge } from '@main/bridge';
import { clipboard } from '@shared/app/bridge';
import type { Shell } from '@shell/types';
import { regularFile } from '../files/readFiles';

export function registerClipboardRequests({ handle }: MainBridge, shell: Shell) {
  handle(clipboard.writeText, 'Failed to copy', text => shell.clipboard.text(`${text ?? ''}`));
  handle(clipboard.writeImageFromFile, 'Failed to copy', async filePath => {
    const { file } = await regularFile(filePath);
    await shell.clipboard.image(await fs.promises.readFile(file));
  });
  handle(clipboard.writeImageFromDataUrl, 'Failed to copy', dataUrl => shell.clipboard.image(imageOf(dataUrl)));
}

function imageOf(dataUrl: unknown): Uint8Array {
  // "data:image/png;base64,iVBO" yields "iVBO". A value that is no string, another media type or a
  // missing payload leaves `encoded` undefined and ends in the error below.
  const [, encoded] = (typeof dataUrl === 'string' && dataUrl.match(/^data:image\/[^,]*;base64,(.+)$/s)) || [];
  if (!encoded) throw new Error('Invalid image data');
  return Buffer.from(encoded, 'base64');
}
