import { coworkService } from '@window/services/cowork';
import type { ExportContent } from './canvas';

const MAX_IMAGE_WAIT_MS = 5_000;
const QUIET_MS = 250;

const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds));
/** Until the browser has painted what was changed. */
const painted = () => new Promise<void>(resolve => requestAnimationFrame(() => requestAnimationFrame(() => resolve())));

/** Waits until pictures, formulas and diagrams are drawn, so that nothing moves any more. */
export async function isDrawn(content: HTMLElement, signal: AbortSignal): Promise<void> {
  const pictures = [...content.querySelectorAll('img')].map(picture => picture.decode().catch(() => {}));
  await Promise.race([Promise.all(pictures), pause(MAX_IMAGE_WAIT_MS)]);
  for (let height = -1; height !== content.scrollHeight; ) {
    signal.throwIfAborted();
    height = content.scrollHeight;
    await pause(QUIET_MS);
  }
}

/** The part of a scrolled frame from `top` on, as it is photographed piece by piece. */
export function contentOf(frame: HTMLElement, top: number, signal: AbortSignal): ExportContent {
  const width = frame.clientWidth;
  const height = frame.scrollHeight - top;
  return {
    width,
    height,
    async draw(context, x, y) {
      const place = frame.getBoundingClientRect();
      for (let done = 0; done < height; ) {
        signal.throwIfAborted();
        frame.scrollTop = top + done;
        await painted();
        // The frame cannot be scrolled beyond its end, so the last piece lies further down in it.
        const skipped = top + done - frame.scrollTop;
        const piece = Math.min(frame.clientHeight - skipped, height - done);
        const rect = { x: place.left, y: place.top + skipped, width, height: piece };
        const image = await captureAndLoad(rect);
        context.drawImage(image, x, y + done, width, piece);
        image.close();
        done += piece;
      }
    },
  };
}

async function captureAndLoad(rect: { x: number; y: number; width: number; height: number }): Promise<ImageBitmap> {
  const answer = await coworkService.captureSessionImageChunk({ rect });
  if (!answer.success || !answer.pngBase64) {
    throw new Error((!answer.success && answer.error) || 'Failed to capture image chunk');
  }
  const bytes = Uint8Array.from(atob(answer.pngBase64), character => character.charCodeAt(0));
  return createImageBitmap(new Blob([bytes], { type: 'image/png' }));
}
