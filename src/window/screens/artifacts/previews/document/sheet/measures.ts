/*
 * Holds the sizes of a sheet and the arithmetic that fits them to its texts. Text widths are
 * estimated per character; line counts, wrapped row heights and auto-fitted columns all build on
 * that estimate. Column widths are kept unscaled and clamped between the two limits, while row
 * heights come out already scaled by the zoom. The luminance functions at the end choose a
 * readable text colour for a fill.
 */
import { type SentCell, toCell } from './sentCells';

export const ROW_HEIGHT = 26;
export const COL_HEADER_HEIGHT = 26;
export const ROW_HEADER_WIDTH = 52;
export const CELL_LINE_HEIGHT = 18;
export const CELL_HORIZONTAL_PADDING = 6;
export const CELL_VERTICAL_PADDING = 4;
export const MIN_COL_WIDTH = 64;
export const MAX_COL_WIDTH = 600;
const AUTO_FIT_HEADER_CHAR_WIDTH = 8;
const AUTO_FIT_PADDING = 20;
const CHAR_WIDTH = 7;
/**
 * Must stay the largest width of a character, because getWrappedRowHeights skips cells on the
 * strength of it.
 */
const WIDEST_CHAR = 13;

export const clampColumnWidth = (width: number): number => Math.min(MAX_COL_WIDTH, Math.max(MIN_COL_WIDTH, width));

export const scaleSheetSize = (size: number, zoom: number): number => Math.round(size * zoom);

/** Few columns may be wide. */
export const getDefaultColumnWidth = (colCount: number): number => (colCount <= 4 ? 160 : 110);

/** What a sheet says about a column. */
export interface ColumnInfo {
  wpx?: number;
  wch?: number;
  width?: number;
}

export function getColumnWidth(column: ColumnInfo | undefined, defaultWidth: number): number {
  // Pixels win over characters. The clamp holds here too: a wpx of 5000 gives 600, and 0 gives 64
  // rather than the default.
  if (Number.isFinite(column?.wpx)) return clampColumnWidth(column!.wpx!);
  const characters = [column?.wch, column?.width].find(Number.isFinite);
  return characters === undefined ? defaultWidth : clampColumnWidth(Math.round(characters * 7 + 12));
}

/** "A" to "Z", then "AA". */
export function columnName(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26));
  // There is no digit for zero, hence the minus 1: 26 gives 26 / 26 - 1 = 0, so "A" goes before
  // "A", and 702 gives 26, so "AA" goes before "A".
  return index < 26 ? letter : columnName(Math.floor(index / 26) - 1) + letter;
}

/** Near enough to decide on line breaks, without asking the browser about every cell. */
export function getEstimatedCharacterWidth(char: string, fallbackCharWidth: number): number {
  if (/[\u4e00-\u9fff\u3400-\u4dbf\uf900-\ufaff]/.test(char)) return WIDEST_CHAR;
  if (/[\uff00-\uffef]/.test(char)) return 12;
  // Has to come before the test for capitals, or "I" would count as 8.
  if (/[\silI.,;:|]/.test(char)) return 4;
  if (/[A-Z\d]/.test(char)) return 8;
  return fallbackCharWidth;
}

export function estimateTextWidth(text: string, fallbackCharWidth = CHAR_WIDTH): number {
  let width = 0;
  for (const char of text) width += getEstimatedCharacterWidth(char, fallbackCharWidth);
  return width;
}

export function estimateWrappedLineCount(text: string, width: number): number {
  // An empty line has no width but still takes up one line.
  return text.split('\n').reduce((lines, line) => lines + Math.max(1, Math.ceil(estimateTextWidth(line) / width)), 0);
}

export function getSpanWidth(colWidths: readonly number[], column: number, span: number, zoom: number): number {
  let width = 0;
  // A merge may reach beyond the last column that is shown, so the sum stops there.
  for (let i = column; i < Math.min(column + span, colWidths.length); i++) width += colWidths[i]!;
  return width * zoom;
}

export function getSpanHeight(rowHeights: readonly number[], row: number, span: number, defaultHeight: number): number {
  let height = 0;
  for (let i = row; i < row + span; i++) height += rowHeights[i] ?? defaultHeight;
  return height;
}

/** Rows are as tall as their texts, once these are wrapped. */
export function getWrappedRowHeights(
  rows: readonly (readonly SentCell[])[],
  colWidths: readonly number[],
  zoomFactor: number,
): number[] {
  const least = scaleSheetSize(ROW_HEIGHT, zoomFactor);
  const lineHeight = scaleSheetSize(CELL_LINE_HEIGHT, zoomFactor);
  const room = Math.round(CELL_VERTICAL_PADDING * 2 * zoomFactor);
  // Nearly all cells are short, and there may be half a million.
  const surelyFits = colWidths.map(width => Math.floor((width - 2 * CELL_HORIZONTAL_PADDING) / WIDEST_CHAR));
  return rows.map(cells => {
    let lines = 1;
    for (let column = 0; column < cells.length; column++) {
      const cell = cells[column]!;
      const text = typeof cell === 'string' ? cell : cell.v;
      // A merged cell has at least the room of its own column, so this shortcut holds for it as
      // well. A line break needs counting however short the text is.
      if (text.length <= surelyFits[column]! && !text.includes('\n')) continue;
      const { hidden, colSpan = 1 } = toCell(cell);
      if (hidden) continue;
      // Measured without zoom, so that zooming does not change where the lines are taken to break.
      const width = getSpanWidth(colWidths, column, colSpan, 1) - 2 * CELL_HORIZONTAL_PADDING;
      lines = Math.max(lines, estimateWrappedLineCount(text, Math.max(1, width)));
    }
    // Rounding each part can fall short of the rounded whole: at a zoom of 0.8 one line gives 6 +
    // 14 = 20, but the least height is 21.
    return Math.max(least, room + lineHeight * lines);
  });
}

/** Wide enough for every text of a column, but never narrower than it is. */
export function getAutoFitColumnWidth(
  rows: readonly (readonly SentCell[])[],
  column: number,
  currentWidth: number,
): number {
  let widest = estimateTextWidth(columnName(column), AUTO_FIT_HEADER_CHAR_WIDTH);
  for (const cells of rows) {
    const cell = toCell(cells[column] ?? '');
    if (!cell.hidden) widest = Math.max(widest, estimateTextWidth(cell.v));
  }
  return clampColumnWidth(Math.max(currentWidth, widest + AUTO_FIT_PADDING));
}

export const DARK_TEXT = '#383a42';

/** Between 0, black, and 1, white. */
export function luminanceOf(hex: string): number {
  // The last six digits count, so an alpha pair in front is ignored.
  const [red = 0, green = 0, blue = 0] = (hex.replace('#', '').slice(-6).match(/../g) ?? []).map(digits =>
    Number.parseInt(digits, 16),
  );
  return (0.299 * red + 0.587 * green + 0.114 * blue) / 255;
}

export const contrastingTextColor = (bgHex: string): string => (luminanceOf(bgHex) > 0.5 ? DARK_TEXT : '#ffffff');
