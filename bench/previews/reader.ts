/*
 * Parses the workbook bytes posted to it and answers with the range of the first sheet alone, so
 * no cells travel back.
 */
import { read } from '@e965/xlsx';

addEventListener('message', ({ data }: MessageEvent<ArrayBuffer>) => {
  const { Sheets, SheetNames } = read(data, { type: 'array', dense: true, cellStyles: true, bookFiles: true });
  postMessage(Sheets[SheetNames[0]!]!['!ref']);
});
