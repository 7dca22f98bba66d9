import { utils, type WorkBook } from '@e965/xlsx';
import type { SheetCell } from './types';

type Font = Pick<SheetCell, 'bold' | 'fontColor'>;

/** What the reader keeps of a workbook without saying so in its types. */
interface ReadWorkBook extends WorkBook {
  files?: Record<string, { content: Uint8Array } | undefined>;
  Styles?: {
    CellXf?: { fontId?: number }[];
    Fonts?: { bold?: boolean | number; color?: { rgb?: string; theme?: number } }[];
  };
}

const DEFAULT_TEXT_THEME = 1;

/**
 * The fonts of cells. The reader leaves them out, so they come from the style numbers in the text of the sheet, up to
 * the given row.
 */
export function fontsByCell(
  workbook: ReadWorkBook,
  sheet: number,
  endRow: number,
): (row: number, column: number) => Font | undefined {
  const fonts = fontsOfStyles(workbook);
  if (!fonts.some(Boolean)) return () => undefined;
  const found = new Map<string, Font>();
  for (const [, attributes = ''] of sheetText(workbook, sheet).matchAll(/<(?:\w+:)?c\s([^>]*)>/g)) {
    const font = fonts[Number(attribute(attributes, 's'))];
    const address = font && attribute(attributes, 'r');
    if (!address) continue;
    if (Number(/\d+$/.exec(address)) > endRow) break;
    found.set(address, font);
  }
  return (r, c) => found.get(utils.encode_cell({ r, c }));
}

const attribute = (attributes: string, name: string) => new RegExp(`(?:^|\\s)${name}="([^"]*)"`).exec(attributes)?.[1];

/** Nothing for a style whose font is like any other text. */
function fontsOfStyles({ Styles }: ReadWorkBook): (Font | undefined)[] {
  return (Styles?.CellXf ?? []).map(({ fontId = 0 }) => {
    const { bold, color } = Styles?.Fonts?.[fontId] ?? {};
    const rgb = color?.theme === DEFAULT_TEXT_THEME ? undefined : color?.rgb;
    if (!bold && !rgb) return undefined;
    return { ...(bold && { bold: true }), ...(rgb && { fontColor: `#${rgb.slice(-6)}` }) };
  });
}

function sheetText({ files = {}, Workbook }: ReadWorkBook, sheet: number): string {
  const { id } = (Workbook?.Sheets?.[sheet] ?? {}) as { id?: string };
  const textOf = (path: string) => new TextDecoder().decode(files[path]?.content);
  const links = textOf('xl/_rels/workbook.xml.rels').match(/<(?:\w+:)?Relationship\s[^>]*>/g) ?? [];
  const target = links.find(link => attribute(link, 'Id') === id);
  const path = target && attribute(target, 'Target');
  if (!path) return '';
  return textOf(path.startsWith('/') ? path.slice(1) : `xl/${path}`);
}
