/*
 * Opens a workbook away from the thread of the page, answers with its sheet names and then sends
 * each requested sheet in pieces. The file must come first, since requests for sheets wait for the
 * promise it leaves behind.
 */
import { getExtension } from '../../frame/filePaths';
import { checkArchive, checkOfficeFile, isArchive } from '../file/archive';
import { reasonOf } from '../file/failure';
import { openWorkbook, type SheetReader } from './readSheets';
import { toSentCell } from './sentCells';
import type { SheetAnswer, SheetRequest } from './types';

const FIRST_CELLS = 2_000;
/** Taken in by the page in one go, while somebody may be typing there. */
const MORE_CELLS = 2_500;

let workbook: Promise<SheetReader>;

addEventListener('message', async ({ data }: MessageEvent<SheetRequest>) => {
  const answer = (message: SheetAnswer) => postMessage(message);
  try {
    if ('bytes' in data) {
      workbook = open(data.bytes, data.fileName);
      answer({ names: (await workbook).names });
      return;
    }
    const { colWidths, rowCount, isCut, readRows } = (await workbook).readSheet(data.sheet);
    // Nothing is awaited in this loop, so the pieces of two sheets cannot mix; the page gathers
    // them in a single list.
    for (let from = 0, cells = FIRST_CELLS; from < rowCount; cells = MORE_CELLS) {
      // Ten columns give 200 rows at first, then 250. Without at least one row the loop would
      // never end.
      const rows = readRows(from, Math.max(1, Math.floor(cells / colWidths.length)));
      answer({ sheet: data.sheet, colWidths, rowCount, isCut, from, rows: rows.map(cells => cells.map(toSentCell)) });
      from += rows.length;
    }
  } catch (error) {
    postMessage({ failure: reasonOf(error) });
  }
});

async function open(bytes: ArrayBuffer, fileName: string): Promise<SheetReader> {
  const extension = getExtension(fileName);
  if (extension === '.xlsx') await checkOfficeFile(bytes);
  else if (extension === '.xls' && isArchive(bytes)) await checkArchive(bytes);
  return openWorkbook(bytes, fileName);
}
