/*
 * Checks the office file in each message, answering with an empty object or a failure reason.
 */
import { checkOfficeFile } from './archive';
import { reasonOf } from './failure';

addEventListener('message', async ({ data }: MessageEvent<ArrayBuffer>) => {
  try {
    await checkOfficeFile(data);
    postMessage({});
  } catch (error) {
    postMessage({ failure: reasonOf(error) });
  }
});
