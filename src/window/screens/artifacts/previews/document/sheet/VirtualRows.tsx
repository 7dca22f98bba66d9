/*
 * Draws a scrolled sheet as absolutely placed rows in a box as high as all rows together. The
 * virtualizer picks the rows and useColumnsInView the columns, both from the same scroller, and
 * Row places the cells. Cells merged over many rows are noted in advance, so that the range
 * extractor can keep their first row on the page after it has scrolled away. Column widths are
 * multiplied by zoomFactor here, while row heights and the header width are used as given.
 */
import { defaultRangeExtractor, type Range, useVirtualizer } from '@tanstack/react-virtual';
import { useIsDark } from '@window/widgets/text';
import { type CSSProperties, memo, useCallback, useEffect, useMemo } from 'react';
import {
  CELL_HORIZONTAL_PADDING,
  CELL_LINE_HEIGHT,
  CELL_VERTICAL_PADDING,
  contrastingTextColor,
  getSpanHeight,
  getSpanWidth,
  luminanceOf,
  scaleSheetSize,
} from './measures';
import { type SentCell, toCell } from './sentCells';
import type { SheetCell } from './types';
import { useColumnsInView } from './useColumnsInView';

const OVERSCAN = 20;
const FONT_SIZE = 12;
const ROW_NUMBER_FONT_SIZE = 11;

interface VirtualRowsProps {
  rows: readonly SentCell[][];
  /** Includes rows that have not arrived yet. */
  rowCount: number;
  scroller: HTMLElement | null;
  colWidths: readonly number[];
  rowHeights: readonly number[];
  defaultRowHeight: number;
  rowHeaderWidth: number;
  zoomFactor: number;
}

/** Only what can be seen of a sheet, and a little around it, is on the page. */
export function VirtualRows(props: VirtualRowsProps) {
  const { rows, rowCount, scroller, colWidths, rowHeights, defaultRowHeight, rowHeaderWidth, zoomFactor } = props;
  const isDark = useIsDark();
  const tallCells = useMemo(() => findTallCells(rows), [rows]);
  const rangeExtractor = useCallback(
    (range: Range) => {
      const indexes = defaultRangeExtractor(range);
      const first = indexes[0] ?? 0;
      // A cell over many rows is drawn by its first one, wherever that is.
      const above = tallCells.filter(({ row, end }) => row < first && end > first).map(({ row }) => row);
      // The added rows lie above the first index and come in row order, so the list stays
      // ascending. With a rowSpan of 50 in row 0 and drawing from row 30, the end is 50 and row 0
      // is added.
      return [...new Set([...above, ...indexes])];
    },
    [tallCells],
  );
  const virtualizer = useVirtualizer({
    count: rowCount,
    getScrollElement: () => scroller,
    // A row without a height of its own gets the default, so the total height also covers rows
    // still on their way.
    estimateSize: index => rowHeights[index] ?? defaultRowHeight,
    overscan: OVERSCAN,
    rangeExtractor,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: it asks for the heights only when it is told to
  useEffect(() => virtualizer.measure(), [virtualizer, rowHeights, defaultRowHeight]);
  const columns = useColumnsInView(scroller, colWidths, zoomFactor);
  return (
    <div className="relative" style={{ height: virtualizer.getTotalSize() }}>
      {virtualizer.getVirtualItems().map(({ index, start, size }) => (
        <Row
          key={index}
          cells={rows[index]}
          index={index}
          top={start}
          height={size}
          rowHeights={rowHeights}
          defaultRowHeight={defaultRowHeight}
          rowHeaderWidth={rowHeaderWidth}
          colWidths={colWidths}
          firstColumn={columns.first}
          lastColumn={columns.last}
          zoomFactor={zoomFactor}
          isDark={isDark}
        />
      ))}
    </div>
  );
}

function findTallCells(rows: readonly SentCell[][]): { row: number; end: number }[] {
  return rows.flatMap((cells, row) => {
    const rowSpan = cells.reduce(
      (most, cell) => (typeof cell === 'string' ? most : Math.max(most, cell.rowSpan ?? 1)),
      1,
    );
    // Shorter merges need no entry: one of 20 rows from row 0 ends with row 19, and when that is
    // the topmost row in view, the overscan of 20 still draws row 0.
    return rowSpan > OVERSCAN ? [{ row, end: row + rowSpan }] : [];
  });
}

interface RowProps extends Omit<VirtualRowsProps, 'rows' | 'rowCount' | 'scroller'> {
  /**
   * Missing while the row is on its way; then just its number is drawn.
   */
  cells?: readonly SentCell[];
  index: number;
  top: number;
  height: number;
  firstColumn: number;
  lastColumn: number;
  isDark: boolean;
}

/**
 * Rows that stay on the page while scrolling are not drawn again, as long as their cells and the
 * arrays of sizes keep their identity.
 */
const Row = memo(function Row({ cells = [], index, top, height, rowHeaderWidth, ...rest }: RowProps) {
  const { rowHeights, defaultRowHeight, colWidths, firstColumn, lastColumn, zoomFactor, isDark } = rest;
  const style: CSSProperties = {
    padding: `${CELL_VERTICAL_PADDING * zoomFactor}px ${CELL_HORIZONTAL_PADDING * zoomFactor}px`,
    lineHeight: `${scaleSheetSize(CELL_LINE_HEIGHT, zoomFactor)}px`,
  };
  let left = rowHeaderWidth;
  return (
    <div className="absolute inset-x-0 border-b" style={{ top, height, fontSize: FONT_SIZE * zoomFactor }}>
      <div
        className="sticky left-0 z-10 grid place-items-center border-r border-b bg-surface-raised text-text-muted"
        style={{ width: rowHeaderWidth, height, fontSize: ROW_NUMBER_FONT_SIZE * zoomFactor }}
      >
        {index + 1}
      </div>
      {cells.map((sent, column) => {
        const cell = toCell(sent);
        const at = left;
        // Must move on before a cell may be skipped, since the place of each later cell is the sum
        // of the widths before it.
        left += colWidths[column]! * zoomFactor;
        const { v, bold, hidden, colSpan = 1, rowSpan = 1 } = cell;
        // A merged cell that starts left of the view may reach into it: column 2 with a colSpan of
        // 3 ends before column 5, so it is drawn for a firstColumn of 4 and left out for 5.
        if (hidden || column > lastColumn || column + colSpan <= firstColumn) return null;
        return (
          <div
            // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its column
            key={column}
            title={v}
            className="absolute top-0 overflow-hidden border-r border-b whitespace-pre-wrap [overflow-wrap:anywhere]"
            style={{
              ...style,
              left: at,
              width: getSpanWidth(colWidths, column, colSpan, zoomFactor),
              height: rowSpan > 1 ? getSpanHeight(rowHeights, index, rowSpan, defaultRowHeight) : height,
              fontWeight: bold ? 700 : undefined,
              backgroundColor: cell.bgColor ?? (colSpan * rowSpan > 1 ? 'var(--crubel-background)' : undefined),
              color: textColourOf(cell, isDark),
            }}
          >
            {v}
          </div>
        );
      })}
    </div>
  );
});

/**
 * #333333 has a luminance of 0.2 and counts as lost; #808080, at about 0.5, does not.
 */
const DARKEST_ON_DARK = 0.25;

function textColourOf({ bgColor, fontColor }: SheetCell, isDark: boolean): string | undefined {
  // Office programs write black into every cell; on the dark window it would be gone.
  const isLost = !bgColor && isDark && !!fontColor && luminanceOf(fontColor) < DARKEST_ON_DARK;
  if (fontColor && !isLost) return fontColor;
  // Without a fill there is no colour to set, and the text inherits that of the window.
  return bgColor && contrastingTextColor(bgColor);
}
