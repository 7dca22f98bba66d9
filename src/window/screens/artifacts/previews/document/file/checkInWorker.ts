import { DocumentWorker } from './DocumentWorker';
import { DocumentFailure } from './failure';

/** Refuses an archive that the page could not bear, without unpacking it here. */
export function checkInWorker(bytes: ArrayBuffer, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const worker = new DocumentWorker<ArrayBuffer, {}>(
      new Worker(new URL('./checkWorker.ts', import.meta.url), { type: 'module' }),
      {
        onAnswer() {
          worker.dispose();
          resolve();
        },
        onFailure: reason => reject(new DocumentFailure(reason)),
      },
    );
    signal.addEventListener('abort', () => worker.dispose());
    worker.ask(bytes);
  });
}
