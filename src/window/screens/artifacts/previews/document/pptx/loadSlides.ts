/*
 * Repairs the file, has a worker draw its slides as SVG and turns each drawing into an object URL.
 * The repair has to run before the worker gets the bytes, because it needs DOMParser, which
 * workers do not have.
 */
import { DocumentWorker } from '../file/DocumentWorker';
import { fixPptxData } from './fixPptxData';
import type { SlidesAnswer } from './worker';

export interface Slides {
  /** Addresses of their drawings. They hold memory until they are revoked. */
  addresses: string[];
  /** Height over width. */
  ratio: number;
}

/** Fails when the renderer does. */
export async function loadSlides(bytes: ArrayBuffer, signal: AbortSignal): Promise<Slides> {
  // Holds at least one drawing, since drawSlides throws on an empty list. The ratio is read from
  // the first one.
  const drawings = await drawInWorker(await fixPptxData(bytes), signal);
  return {
    addresses: drawings.map(svg => URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' }))),
    ratio: ratioOf(drawings[0]!),
  };
}

function drawInWorker(bytes: Uint8Array<ArrayBuffer>, signal: AbortSignal): Promise<string[]> {
  return new Promise((resolve, reject) => {
    const worker = new DocumentWorker<Uint8Array, SlidesAnswer>(
      new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' }),
      {
        onAnswer({ slides }) {
          worker.dispose();
          resolve(slides);
        },
        onFailure: reason => reject(new Error(reason)),
      },
    );
    signal.addEventListener('abort', () => worker.dispose());
    worker.ask(bytes);
  });
}

function ratioOf(svg: string): number {
  // A viewBox of "0 0 960 540" gives 540 / 960 = 0.5625. Without one the division yields NaN, and
  // 9 / 16 is used.
  const [, width, height] = /viewBox="\S+ \S+ (\S+) (\S+)"/.exec(svg.slice(0, 2_000)) ?? [];
  return Number(height) / Number(width) || 9 / 16;
}
