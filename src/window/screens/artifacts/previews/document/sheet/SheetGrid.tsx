/*
 * Shows one sheet as a scrolling table, with the column headers above rows that VirtualRows draws.
 * The sheet's own widths apply until the user changes one; from then on a changed copy is used.
 * New widths reach the headers and rows at once, but the row heights follow through a deferred
 * value, so that measuring long sheets does not hold up a drag.
 */
import { useDeferredValue, useEffect, useMemo, useRef, useState } from 'react';
import { useElementSize } from '../../frame/useElementSize';
import type { OfficePreviewZoom } from '../../frame/useOfficePreviewZoom';
import { ColumnHeaders } from './ColumnHeaders';
import {
  COL_HEADER_HEIGHT,
  clampColumnWidth,
  getAutoFitColumnWidth,
  getSpanWidth,
  getWrappedRowHeights,
  ROW_HEADER_WIDTH,
  ROW_HEIGHT,
  scaleSheetSize,
} from './measures';
import type { LoadedSheet } from './useWorkbook';
import { VirtualRows } from './VirtualRows';

/** Rows that have arrived since are measured, and no others. */
function useRowHeights(rows: LoadedSheet['rows'], colWidths: readonly number[], zoomFactor: number): number[] {
  const last = useRef<{ first?: unknown; colWidths: readonly number[]; zoomFactor: number; heights: number[] }>(
    undefined,
  );
  return useMemo(() => {
    const known = last.current;
    // Known heights hold only for the same first row, the same widths array and the same zoom. If
    // 200 rows are known and 300 have arrived, only the last 100 are measured; after a resize all
    // of them are.
    const isLonger = known?.first === rows[0] && known?.colWidths === colWidths && known.zoomFactor === zoomFactor;
    const kept = isLonger ? known!.heights : [];
    const heights = [...kept, ...getWrappedRowHeights(rows.slice(kept.length), colWidths, zoomFactor)];
    last.current = { first: rows[0], colWidths, zoomFactor, heights };
    return heights;
  }, [rows, colWidths, zoomFactor]);
}

interface SheetGridProps {
  sheet: LoadedSheet;
  zoom: OfficePreviewZoom;
}

export function SheetGrid({ sheet, zoom }: SheetGridProps) {
  const { zoomFactor, handleNativeWheelZoom } = zoom;
  // State and not a ref, since the size, the wheel listener and VirtualRows need a new render once
  // the element exists.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const size = useElementSize(scroller);
  // Remembers which widths the change was based on. They are compared by their numbers, so an
  // equal list in a new array keeps the user's widths.
  const [changed, setChanged] = useState<{ of: LoadedSheet['colWidths']; widths: number[] }>();
  // A file that was read again starts with its own widths.
  const colWidths = changed?.of.join() === sheet.colWidths.join() ? changed.widths : sheet.colWidths;
  const measuredWidths = useDeferredValue(colWidths);
  const rowHeights = useRowHeights(sheet.rows, measuredWidths, zoomFactor);

  useEffect(() => {
    // Attached by hand because React registers wheel listeners as passive, and those cannot
    // prevent the browser's own scrolling or zooming.
    scroller?.addEventListener('wheel', handleNativeWheelZoom, { passive: false });
    return () => scroller?.removeEventListener('wheel', handleNativeWheelZoom);
  }, [scroller, handleNativeWheelZoom]);

  const resize = (column: number, width: number) => {
    // with() returns a new array, so the sheet's own widths stay untouched and the row heights
    // notice the change.
    setChanged({ of: sheet.colWidths, widths: colWidths.with(column, clampColumnWidth(width)) });
  };
  const rowHeaderWidth = scaleSheetSize(ROW_HEADER_WIDTH, zoomFactor);
  const width = rowHeaderWidth + getSpanWidth(colWidths, 0, colWidths.length, zoomFactor);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: without the focus no key could scroll it
    <div ref={setScroller} tabIndex={0} className="h-full overflow-auto outline-none">
      <div style={{ width: Math.max(width, size?.width ?? 0) }}>
        <ColumnHeaders
          colWidths={colWidths}
          colHeaderHeight={scaleSheetSize(COL_HEADER_HEIGHT, zoomFactor)}
          rowHeaderWidth={rowHeaderWidth}
          zoomFactor={zoomFactor}
          onColumnResize={resize}
          onColumnAutoFit={column => resize(column, getAutoFitColumnWidth(sheet.rows, column, colWidths[column]!))}
        />
        <VirtualRows
          rows={sheet.rows}
          rowCount={sheet.rowCount}
          scroller={scroller}
          colWidths={colWidths}
          rowHeights={rowHeights}
          defaultRowHeight={scaleSheetSize(ROW_HEIGHT, zoomFactor)}
          rowHeaderWidth={rowHeaderWidth}
          zoomFactor={zoomFactor}
        />
      </div>
    </div>
  );
}
