/*
 * Checks the reading of sheets and the arithmetic of their sizes without a page or a worker.
 * Workbooks are built in memory, written to bytes and opened again through openWorkbook, so the
 * parser takes part in the result. The measures and applyMerges are called directly with small
 * inputs.
 */
import { utils, type WorkSheet, write } from '@e965/xlsx';
import { expect, test } from 'vitest';
import {
  columnName,
  contrastingTextColor,
  estimateTextWidth,
  estimateWrappedLineCount,
  getAutoFitColumnWidth,
  getColumnWidth,
  getWrappedRowHeights,
} from './measures';
import { applyMerges, openWorkbook } from './readSheets';
import { getSheetFileName } from './SheetRenderer';

/**
 * A Buffer may share a larger pool of memory, so its own buffer could hold foreign bytes. The copy
 * has exactly the bytes of the text.
 */
const bytesOf = (text: string | Uint8Array) => Uint8Array.from(Buffer.from(text)).buffer;
const textsOf = (bytes: ArrayBuffer, name: string, sheet = 0) =>
  openWorkbook(bytes, name)
    .readSheet(sheet)
    .readRows(0, 100)
    .map(cells => cells.map(({ v }) => v));

// The bytes starting with 0xd6 are not valid UTF-8, which leads decodeText to gb18030. An empty
// file still has one empty cell, because findUsedRange falls back to the first one.
test.each([
  [
    'a.csv',
    '00123,1-2\n"x, y",TRUE',
    [
      ['00123', '1-2'],
      ['x, y', 'TRUE'],
    ],
  ],
  ['a.csv', new Uint8Array([0xd6, 0xd0, 0xce, 0xc4, 0x2c, 0x31]), [['中文', '1']]],
  ['a.tsv', 'a\tb,c', [['a', 'b,c']]],
  ['a.csv', '', [['']]],
])('%s holding %j', (name, content, expected) => expect(textsOf(bytesOf(content), name)).toEqual(expected));

test('a workbook: from its first used cell to the last one that has something to see', () => {
  const first = utils.aoa_to_sheet([[1, 2]]);
  first.C1 = { t: 'z', f: 'SUM(A1:B1)' } as never;
  // The writer goes by this range, so without it the added C1 would not be written.
  first['!ref'] = 'A1:C1';
  const second = utils.sheet_add_aoa({}, [['x']], { origin: 'C5' });
  second['!merges'] = [utils.decode_range('C5:D6')];
  // Far larger than what is used. The sheet must still begin at C5, and D6 belongs to it through
  // the merge alone.
  second['!ref'] = 'A1:Z50';
  const workbook = { SheetNames: ['One', 'Two'], Sheets: { One: first, Two: second } };
  const bytes: ArrayBuffer = write(workbook, { type: 'array', bookType: 'xlsx' });
  expect(openWorkbook(bytes, 'a.xlsx').names).toEqual(['One', 'Two']);
  // Nobody has calculated the sum, so it is no 0.
  expect(textsOf(bytes, 'a.xlsx')).toEqual([['1', '2', '=SUM(A1:B1)']]);
  const { readRows, isCut } = openWorkbook(bytes, 'a.xlsx').readSheet(1);
  expect(readRows(0, 100)).toEqual([
    [
      { v: 'x', colSpan: 2, rowSpan: 2 },
      { v: '', hidden: true },
    ],
    [
      { v: '', hidden: true },
      { v: '', hidden: true },
    ],
  ]);
  // A merged cell reaches into rows that are read later.
  expect(readRows(1, 1)).toEqual([
    [
      { v: '', hidden: true },
      { v: '', hidden: true },
    ],
  ]);
  expect(isCut).toBe(false);
});

test.each([
  ['dd.mm.yyyy hh:mm', '05.03.2026 14:30'],
  ['yyyy年m月d日', '2026年3月5日'],
  ['¥#,##0.00', '¥46,086.60'],
  ['[Red]#,##0.0 "°"x°', '46,086.6 °x°'],
  ['mm:ss.0°', '30:00.0°'],
])('a number in the format %s, as scripts write it, is %s', (format, text) => {
  // The whole part is the day and 14.5 / 24 is half past two in the afternoon, so one number
  // serves the date, time and amount formats.
  const sheet = { A1: { t: 'n', v: 46_086 + 14.5 / 24, z: format }, '!ref': 'A1' } as WorkSheet;
  const bytes: ArrayBuffer = write({ SheetNames: ['One'], Sheets: { One: sheet } }, { type: 'array' });
  expect(textsOf(bytes, 'a.xlsx')).toEqual([[text]]);
});

test('a merge beyond the rows read hides those that exist', () => {
  const rows = [[{ v: 'a' }, { v: 'b' }]];
  applyMerges(rows, [{ sr: 0, sc: 0, er: 9, ec: 9 }]);
  expect(rows).toEqual([
    [
      { v: 'a', colSpan: 10, rowSpan: 10 },
      { v: 'b', hidden: true },
    ],
  ]);
});

test('widths, heights and colours', () => {
  expect([0, 25, 26, 701, 702].map(columnName)).toEqual(['A', 'Z', 'AA', 'ZZ', 'AAA']);
  // 10 characters give 10 * 7 + 12 = 82. The default of 7 comes back as it is, without the clamp.
  expect([{ width: 10 }, { wpx: 100, wch: 3 }, { wpx: 5000 }, undefined].map(info => getColumnWidth(info, 7))).toEqual([
    82, 100, 600, 7,
  ]);
  expect(['I', 'M', '，', '中', 'a'].map(char => estimateTextWidth(char))).toEqual([4, 8, 12, 13, 7]);
  // Ten characters of 13 make 130, which is two lines of 65, and the empty line after the break is
  // the third.
  expect(estimateWrappedLineCount(`${'中'.repeat(10)}\n`, 65)).toBe(3);
  const rows = [['short'], [{ v: '中'.repeat(20) }]];
  // 142 less the padding of 12 leaves 130; 20 * 13 = 260 needs two lines, and 8 + 2 * 18 = 44.
  expect(getWrappedRowHeights(rows, [142], 1)).toEqual([26, 44]);
  expect([getAutoFitColumnWidth(rows, 0, 100), getAutoFitColumnWidth(rows, 0, 500)]).toEqual([280, 500]);
  // The two greys lie on either side of the limit of 0.5, at about 0.502 and 0.498.
  expect(['#808080', '#7F7F7F', '#FFFF00', '#4472C4'].map(contrastingTextColor)).toEqual([
    '#383a42',
    '#ffffff',
    '#383a42',
    '#ffffff',
  ]);
});

test.each([
  ['a.xlsx?x=1', undefined, 'a.xlsx'],
  [undefined, 'C:\\me\\b.xls', 'b.xls'],
  [undefined, undefined, 'spreadsheet.xlsx'],
])('the name of %j at %j', (name, path, expected) => expect(getSheetFileName(name, path)).toBe(expected));
