/*
 * Draws the names of the columns, each with a handle on its right edge that answers to dragging,
 * arrow keys and a double click. Column widths come in and are reported without the zoom: they are
 * multiplied by it for display, and the distance of a drag is divided by it. No width is stored
 * here; each change goes to the parent, which also applies the limits.
 */
import { t } from '@window/services/i18n';
import type { KeyboardEvent, PointerEvent } from 'react';
import { columnName, MAX_COL_WIDTH, MIN_COL_WIDTH } from './measures';

/**
 * Counted before the zoom, so at a factor of 2 one step moves the edge by 16 pixels.
 */
const KEY_STEP = 8;
const LARGE_KEY_STEP = 20;
const FONT_SIZE = 11;

type OnColumnResize = (columnIndex: number, width: number) => void;

interface ColumnHeadersProps {
  /**
   * Not yet zoomed, unlike the header height and the row header width, which SheetGrid hands over
   * already scaled.
   */
  colWidths: readonly number[];
  colHeaderHeight: number;
  rowHeaderWidth: number;
  zoomFactor: number;
  onColumnResize: OnColumnResize;
  onColumnAutoFit(columnIndex: number): void;
}

export function ColumnHeaders({ colWidths, colHeaderHeight, rowHeaderWidth, zoomFactor, ...on }: ColumnHeadersProps) {
  return (
    <div
      className="sticky top-0 z-20 flex border-b bg-surface-raised text-text-muted"
      style={{ height: colHeaderHeight, fontSize: FONT_SIZE * zoomFactor }}
    >
      <div className="sticky left-0 z-10 shrink-0 border-r bg-surface-raised" style={{ width: rowHeaderWidth }} />
      {colWidths.map((width, index) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place
          key={index}
          className="relative grid shrink-0 place-items-center border-r"
          style={{ width: width * zoomFactor }}
        >
          {columnName(index)}
          <ResizeHandle index={index} width={width} zoomFactor={zoomFactor} {...on} />
        </div>
      ))}
    </div>
  );
}

interface ResizeHandleProps extends Pick<ColumnHeadersProps, 'zoomFactor' | 'onColumnResize' | 'onColumnAutoFit'> {
  index: number;
  width: number;
}

function ResizeHandle({ index, width, zoomFactor, onColumnResize, onColumnAutoFit }: ResizeHandleProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule between two columns cannot be moved
    <div
      role="separator"
      tabIndex={0}
      aria-orientation="vertical"
      aria-label={`${t('artifactResizeColumn')} ${columnName(index)}`}
      title={t('artifactResizeColumn')}
      aria-valuenow={Math.round(width)}
      aria-valuemin={MIN_COL_WIDTH}
      aria-valuemax={MAX_COL_WIDTH}
      className="absolute inset-y-0 -right-1 z-10 w-2 cursor-col-resize hover:bg-primary/40"
      onPointerDown={event => startColumnResize(event, index, width, zoomFactor, onColumnResize)}
      onKeyDown={event => handleColumnResizeKeyDown(event, index, width, onColumnResize)}
      onDoubleClick={event => {
        event.preventDefault();
        event.stopPropagation();
        onColumnAutoFit(index);
      }}
    />
  );
}

/**
 * Each move is measured from where the drag began and not from the last move, so rounding or
 * clamping in between does not add up. From a width of 100 at a zoom of 2, 30 pixels to the right
 * give 115.
 */
function startColumnResize(
  event: PointerEvent,
  columnIndex: number,
  startWidth: number,
  zoomFactor: number,
  onColumnResize: OnColumnResize,
): void {
  event.preventDefault();
  event.stopPropagation();
  const startX = event.clientX;
  const { style } = document.body;
  // Kept so that the end of the drag restores what the body had before, instead of clearing it.
  const { cursor, userSelect } = style;
  Object.assign(style, { cursor: 'col-resize', userSelect: 'none' });
  const ending = new AbortController();
  const { signal } = ending;
  const onMove = ({ clientX }: globalThis.PointerEvent) =>
    onColumnResize(columnIndex, startWidth + (clientX - startX) / zoomFactor);
  const end = () => {
    ending.abort();
    Object.assign(style, { cursor, userSelect });
  };
  // Bound to the document, because the pointer soon leaves the narrow handle. The shared signal
  // removes all three listeners at once, whether the pointer is lifted or the drag is cancelled.
  document.addEventListener('pointermove', onMove, { signal });
  document.addEventListener('pointerup', end, { signal });
  document.addEventListener('pointercancel', end, { signal });
}

function handleColumnResizeKeyDown(
  event: KeyboardEvent,
  columnIndex: number,
  currentWidth: number,
  onColumnResize: OnColumnResize,
): void {
  // Other keys give undefined and are left to the browser, so Tab still moves the focus on.
  const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  if (!direction) return;
  event.preventDefault();
  // With Shift, the left arrow takes a width of 100 to 80.
  onColumnResize(columnIndex, currentWidth + direction * (event.shiftKey ? LARGE_KEY_STEP : KEY_STEP));
}
