import fs from 'node:fs';
import { failure } from '@main/ground/failure';
import { ClipboardIpc } from '@shared/app/channels';
import type { Shell } from '@shell/types';
import type { MainBridge } from '../../bridge';
import { regularFile } from '../files/readFiles';

export function registerClipboardRequests({ registerHandler }: MainBridge, { clipboard }: Shell) {
  const register = (channel: string, copy: (source: string) => Promise<void>) =>
    registerHandler(channel, async (_event, source) => {
      try {
        await copy(source);
        return { success: true };
      } catch (error) {
        return failure(error, 'Failed to copy');
      }
    });

  register(ClipboardIpc.WriteText, text => clipboard.text(`${text ?? ''}`));
  register(ClipboardIpc.WriteImageFromFile, async filePath => {
    const { file } = await regularFile(filePath);
    await clipboard.image(await fs.promises.readFile(file));
  });
  register(ClipboardIpc.WriteImageFromDataUrl, dataUrl => clipboard.image(imageOf(dataUrl)));
}

function imageOf(dataUrl: unknown): Uint8Array {
  const [, encoded] = (typeof dataUrl === 'string' && dataUrl.match(/^data:image\/[^,]*;base64,(.+)$/s)) || [];
  if (!encoded) throw new Error('Invalid image data');
  return Buffer.from(encoded, 'base64');
}
