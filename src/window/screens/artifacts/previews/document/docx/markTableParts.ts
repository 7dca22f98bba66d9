import type { ParsedElement } from './parsedDocument';

/**
 * Names the rows and columns that look apart in the style of a table, such as the first ones and every other one. Office
 * programs note them at each row and cell, but scripts leave that to the reader.
 */
export function markTableParts(table: ParsedElement): void {
  const rows = table.children ?? [];
  if (rows.some(row => [row, ...(row.children ?? [])].some(({ className }) => className))) return;
  const look = (table.className ?? '').split(' ');
  for (const [index, row] of rows.entries()) {
    row.className = partAt(index, index === rows.length - 1, 'row', look);
    let column = 0;
    for (const cell of row.children ?? []) {
      cell.className = partAt(column, cell === row.children!.at(-1), 'col', look);
      column += cell.span ?? 1;
    }
  }
}

function partAt(index: number, isLast: boolean, kind: 'row' | 'col', look: readonly string[]): string | undefined {
  const hasFirst = look.includes(`first-${kind}`);
  if (hasFirst && index === 0) return `first-${kind}`;
  if (isLast && look.includes(`last-${kind}`)) return `last-${kind}`;
  if (look.includes(kind === 'row' ? 'no-hband' : 'no-vband')) return undefined;
  return (index - (hasFirst ? 1 : 0)) % 2 === 0 ? `odd-${kind}` : `even-${kind}`;
}
