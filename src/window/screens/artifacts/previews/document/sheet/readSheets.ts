import { type CellObject, type ParsingOptions, read, SSF, type WorkBook, type WorkSheet } from '@e965/xlsx';
import { getExtension } from '../../frame/filePaths';
import { fontsByCell } from './cellFonts';
import { getColumnWidth, getDefaultColumnWidth } from './measures';
import type { SheetCell, SheetData, SheetMerge } from './types';

const MOST_ROWS = 100_000;
const MOST_COLUMNS = 1_000;
const MOST_CELLS = 500_000;

export interface SheetReader {
  names: string[];
  /** Only a sheet that is looked at is read, with the beginning that can be shown. */
  readSheet(index: number): ReadSheet;
}

interface ReadSheet extends Pick<SheetData, 'name' | 'colWidths'> {
  rowCount: number;
  /** There are more rows or columns. */
  isCut: boolean;
  /** Some of the rows, so that the first ones need not wait for the others. */
  readRows(from: number, count: number): SheetCell[][];
}

export function openWorkbook(bytes: ArrayBuffer, fileName: string): SheetReader {
  const extension = getExtension(fileName);
  const isText = extension === '.csv' || extension === '.tsv';
  const source = isText ? decodeText(bytes) : bytes;
  const options: ParsingOptions = {
    dense: true,
    // One more tells that there are more.
    sheetRows: MOST_ROWS + 1,
    // Of a text, everything stays what it is: "00123" and "1-2", too.
    ...(isText
      ? { type: 'string', raw: true, ...(extension === '.tsv' && { FS: '\t' }) }
      : { type: 'array', cellStyles: true, cellNF: true, bookFiles: true }),
  };
  const first = read(source, { ...options, sheets: 0 });
  return {
    names: first.SheetNames,
    readSheet(index) {
      const workbook = index === 0 ? first : read(source, { ...options, sheets: index });
      return readSheet(workbook, index);
    },
  };
}

/** Chinese office programs write their texts in the encoding of their system. */
function decodeText(bytes: ArrayBuffer): string {
  const [first, second] = new Uint8Array(bytes, 0, Math.min(2, bytes.byteLength));
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('gb18030').decode(bytes);
  }
}

function readSheet(workbook: WorkBook, index: number): ReadSheet {
  const name = workbook.SheetNames[index]!;
  const sheet = workbook.Sheets[name] ?? {};
  const used = findUsedRange(sheet);
  const colCount = Math.min(MOST_COLUMNS, used.ec - used.sc + 1);
  const rowCount = Math.min(MOST_ROWS, Math.floor(MOST_CELLS / colCount), used.er - used.sr + 1);
  const fontAt = fontsByCell(workbook, index, used.sr + rowCount);
  const cells: (CellObject | undefined)[][] = sheet['!data'] ?? [];
  const merges = mergesOf(sheet);
  return {
    name,
    rowCount,
    colWidths: getColumnWidths(sheet, used, colCount),
    isCut: used.er - used.sr >= rowCount || used.ec - used.sc >= colCount,
    readRows(from, count) {
      const first = used.sr + from;
      const rows = Array.from({ length: Math.min(count, rowCount - from) }, (_, row) =>
        Array.from({ length: colCount }, (_, column) => {
          const place = { row: first + row, column: used.sc + column };
          return toSheetCell(cells[place.row]?.[place.column], fontAt(place.row, place.column));
        }),
      );
      const relative = merges.map(({ sr, sc, er, ec }) => ({
        ...{ sr: sr - first, er: er - first },
        ...{ sc: sc - used.sc, ec: ec - used.sc },
      }));
      applyMerges(rows, relative);
      return rows;
    },
  };
}

const mergesOf = (sheet: WorkSheet): SheetMerge[] =>
  (sheet['!merges'] ?? []).map(({ s, e }) => ({ sr: s.r, sc: s.c, er: e.r, ec: e.c }));

/** Up to the last cell that has something to see. Programs like to format whole columns, to the end of the sheet. */
function findUsedRange(sheet: WorkSheet): SheetMerge {
  const used: SheetMerge = { sr: Infinity, sc: Infinity, er: 0, ec: 0 };
  const add = ({ sr, sc, er, ec }: SheetMerge) => {
    used.sr = Math.min(used.sr, sr);
    used.sc = Math.min(used.sc, sc);
    used.er = Math.max(used.er, er);
    used.ec = Math.max(used.ec, ec);
  };
  // Does not go through gaps between the rows, of which there may be a million.
  (sheet['!data'] ?? []).forEach((cells: (CellObject | undefined)[] | undefined, row: number) => {
    const isSeen = (cell: CellObject | undefined) => !!cell && !!(textOf(cell) || fillOf(cell));
    const first = cells?.findIndex(isSeen) ?? -1;
    if (first >= 0) add({ sr: row, sc: first, er: row, ec: cells!.findLastIndex(isSeen) });
  });
  for (const merge of mergesOf(sheet)) add(merge);
  return used.sr === Infinity ? { sr: 0, sc: 0, er: 0, ec: 0 } : used;
}

function toSheetCell(cell: CellObject | undefined, font: Partial<SheetCell> | undefined): SheetCell {
  const bgColor = cell && fillOf(cell);
  return { v: cell ? textOf(cell) : '', ...(bgColor && { bgColor }), ...font };
}

/** Scripts write formulas without their results. Nothing is calculated here, so these show what is to be calculated. */
function textOf({ t, w, v, f, z }: CellObject): string {
  if (f && (t === 'z' || v === undefined)) return `=${f}`;
  if (t === 'z') return '';
  return w ?? (typeof v === 'number' && typeof z === 'string' ? formatNumber(v, z) : `${v ?? ''}`);
}

/** What stays as it is in a format, then what is only a sign in it: a dot ends a day or month unless digits follow. */
const FORMAT_PART = /"[^"]*"|\\.|[_*].|\[[^\]]*\]|([^\p{ASCII}]+|\.(?![0#?]))/gu;

/** The reader gives up on formats such as "yyyy年m月" and "dd.mm.yyyy", whose signs scripts write without quotes. */
function formatNumber(value: number, format: string): string {
  try {
    return SSF.format(
      format.replace(FORMAT_PART, (part, sign) => (sign ? `"${sign}"` : part)),
      value,
    );
  } catch {
    return `${value}`;
  }
}

function fillOf({ s }: CellObject): string | undefined {
  const colour = s?.patternType && s.patternType !== 'none' && s.fgColor?.rgb;
  return colour ? `#${colour.slice(-6)}` : undefined;
}

export function applyMerges(rows: SheetCell[][], merges: readonly SheetMerge[]): void {
  for (const { sr, sc, er, ec } of merges) {
    for (let row = Math.max(0, sr); row <= Math.min(er, rows.length - 1); row++) {
      for (let column = sc; column <= Math.min(ec, rows[row]!.length - 1); column++) {
        rows[row]![column]!.hidden = true;
      }
    }
    const first = rows[sr]?.[sc];
    if (!first) continue;
    delete first.hidden;
    first.colSpan = ec - sc + 1;
    first.rowSpan = er - sr + 1;
  }
}

export function getColumnWidths(sheet: WorkSheet, { sc }: Pick<SheetMerge, 'sc'>, colCount: number): number[] {
  const columns = sheet['!cols'] ?? [];
  const defaultWidth = getDefaultColumnWidth(colCount);
  return Array.from({ length: colCount }, (_, index) => getColumnWidth(columns[sc + index], defaultWidth));
}
