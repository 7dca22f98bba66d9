/*
 * Answers each message with the drawn slides of the presentation in it, or with the reason for the
 * failure.
 */
import { reasonOf } from '../file/failure';
import { drawSlides } from './drawSlides';

export type SlidesAnswer = { slides: string[] };

addEventListener('message', async ({ data }: MessageEvent<Uint8Array>) => {
  try {
    postMessage({ slides: await drawSlides(data) } satisfies SlidesAnswer);
  } catch (error) {
    postMessage({ failure: reasonOf(error) });
  }
});
