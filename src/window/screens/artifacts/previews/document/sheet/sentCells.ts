import type { SheetCell } from './types';

/** Nearly all cells are only a text. Strings reach the page in a fraction of the time that as many objects take. */
export type SentCell = string | SheetCell;

export const toSentCell = (cell: SheetCell): SentCell => (Object.keys(cell).length === 1 ? cell.v : cell);

export const toCell = (sent: SentCell): SheetCell => (typeof sent === 'string' ? { v: sent } : sent);
