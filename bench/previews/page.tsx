/*
 * Puts two library calls on `window.bare` and times them without the app's own previews: a Word
 * file is rendered into one shared element, and a workbook is read in a worker started for that
 * call. Both resolve with milliseconds.
 */
import '@support/previewPage/page';
import { renderAsync } from 'docx-preview';

/** The libraries behind the previews, without the previews. */

const place = document.body.appendChild(document.createElement('div'));
place.style.cssText = 'position: absolute; top: 0; width: 100%; background: white';

const timed = async (run: () => Promise<unknown>) => {
  const started = performance.now();
  await run();
  return performance.now() - started;
};

const bare = {
  docx: (bytes: ArrayBuffer) =>
    timed(async () => {
      await renderAsync(bytes, place);
      // The clock runs on until the next animation frame; the element is emptied only after that,
      // even when rendering fails.
      await new Promise(requestAnimationFrame);
    }).finally(() => place.replaceChildren()),

  sheet: (bytes: ArrayBuffer) =>
    timed(async () => {
      const worker = new Worker(new URL('./reader.ts', import.meta.url), { type: 'module' });
      await new Promise(done => {
        worker.onmessage = done;
        worker.postMessage(bytes);
      });
      worker.terminate();
    }),
};

declare global {
  interface Window {
    bare: typeof bare;
  }
}
window.bare = bare;
