import { describeReadFailure } from './failures';
import { createPause } from './pause';

/** All bytes of a file, up to the size that the main process hands out. */
export async function readFile(path: string): Promise<ArrayBuffer> {
  const answer = await window.desktopBridge.dialog.readFileAsDataUrl(path);
  if (!answer?.success || !answer.dataUrl) {
    throw new Error(describeReadFailure(answer?.success === false ? answer.error : undefined));
  }
  return dataUrlToArrayBuffer(answer.dataUrl);
}

/** Characters in one go. A multiple of four stands for whole bytes. */
const PIECE_LENGTH = 1 << 18;

export async function dataUrlToArrayBuffer(dataUrl: string): Promise<ArrayBuffer> {
  const start = dataUrl.indexOf(',') + 1;
  const padding = /={0,2}$/.exec(dataUrl.slice(-2))![0].length;
  const bytes = new Uint8Array(Math.floor(((dataUrl.length - start) * 3) / 4) - padding);
  const pause = createPause();
  let filled = 0;
  for (let at = start; at < dataUrl.length; at += PIECE_LENGTH) {
    const piece = atob(dataUrl.slice(at, at + PIECE_LENGTH));
    for (let i = 0; i < piece.length; i++) bytes[filled++] = piece.charCodeAt(i);
    await pause();
  }
  return bytes.buffer;
}
