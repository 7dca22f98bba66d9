import type { SentCell } from './sentCells';

export interface SheetCell {
  v: string;
  bgColor?: string;
  fontColor?: string;
  bold?: boolean;
  /** Of the first cell of a merged range. */
  colSpan?: number;
  rowSpan?: number;
  /** Any other cell of one. */
  hidden?: boolean;
}

export interface SheetData {
  name: string;
  /** All of the same length. */
  rows: SheetCell[][];
  /** In pixels, where nothing is enlarged. */
  colWidths: number[];
}

/** Counted from the first row and column in use; the last ones belong to it. */
export interface SheetMerge {
  sr: number;
  sc: number;
  er: number;
  ec: number;
}

/** What the worker is asked. Its first question brings the file. */
export type SheetRequest = { bytes: ArrayBuffer; fileName: string } | { sheet: number };

/** A sheet comes in several pieces, so that its first rows are seen at once. */
export type SheetAnswer =
  | { names: string[] }
  | {
      sheet: number;
      colWidths: number[];
      /** Of the whole sheet, as far as it is shown. */
      rowCount: number;
      /** There are more rows or columns than are shown. */
      isCut: boolean;
      rows: SentCell[][];
      /** The place of the first of these rows. */
      from: number;
    };
