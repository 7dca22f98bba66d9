/*
 * Draws CSV text as a table with a fixed header and striped rows. The text is parsed and measured
 * once per change, and the virtualizer then picks the rows to draw from the scroll position.
 * Header and rows are separate grids that line up because they share one column template.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { classNames } from '@window/widgets';
import { type CSSProperties, useMemo, useRef } from 'react';
import { parseCsv } from './csv';

/**
 * Must equal the line height of 26 pixels set on the scroller, since rows are placed by this
 * number and not measured.
 */
const ROW_HEIGHT = 26;
const LONGEST_COLUMN = 60;

/** A text as the table that it is. Only the rows in view are on the page. */
export function CsvTable({ text, headerStyle }: { text: string; headerStyle: CSSProperties }) {
  const { header, rows, gridTemplateColumns } = useMemo(() => readTable(text), [text]);
  const scroller = useRef<HTMLDivElement>(null);
  const { getVirtualItems, getTotalSize } = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_HEIGHT,
    overscan: 20,
  });
  return (
    <div ref={scroller} className="h-full overflow-auto font-mono text-code leading-[26px]">
      <table className="block w-max min-w-full">
        <thead className="sticky top-0 z-10 block" style={headerStyle}>
          <tr className="grid" style={{ gridTemplateColumns }}>
            {header.map((cell, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its column
              <th key={index} className="truncate px-[1ch] text-left font-medium">
                {cell}
              </th>
            ))}
          </tr>
        </thead>
        <tbody className="relative block" style={{ height: getTotalSize() }}>
          {getVirtualItems().map(({ index, start }) => (
            <tr
              key={index}
              className={classNames('absolute inset-x-0 grid', index % 2 === 1 && 'bg-surface')}
              style={{ top: start, gridTemplateColumns }}
            >
              {rows[index]!.map((cell, column) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its column
                <td key={column} className="truncate px-[1ch]">
                  {cell}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

/**
 * The first row becomes the header, and an empty result gives an empty one.
 */
function readTable(text: string) {
  const [header = [], ...rows] = parseCsv(text);
  const lengths: number[] = [];
  for (const row of [header, ...rows]) {
    for (const [column, cell] of row.entries()) {
      // Widths count characters, from 3 to 60. Cells of 2 and 12 characters make a column of 14ch,
      // one of 200 makes 62ch and is cut off.
      lengths[column] = Math.max(lengths[column] ?? 3, Math.min(LONGEST_COLUMN, cell.length));
    }
  }
  // The two extra characters are the padding of 1ch on either side.
  return { header, rows, gridTemplateColumns: lengths.map(length => `${length + 2}ch`).join(' ') };
}
