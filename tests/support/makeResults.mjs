// What an agent's commands leave behind: one file of each kind, written with the packages that scripts use.
// Started in the folder where they are to lie, with the number that the report is about.
import { mkdirSync, writeFileSync } from 'node:fs';
import { utils, write } from '@e965/xlsx';
import { Document, HeadingLevel, Packer, Paragraph } from 'docx';
import PptxGenJS from 'pptxgenjs';

/**
 * Skips the paths of node and the script. The default 41 agrees with the budget below, where 12 +
 * 29 = 41.
 */
const [, , total = '41'] = process.argv;

/**
 * A heading and 12 paragraphs. Each chapter but the first starts on a new page, so the report has
 * at least six pages.
 */
const chapter = number => [
  new Paragraph({ text: `Chapter ${number}`, heading: HeadingLevel.HEADING_1, pageBreakBefore: number > 1 }),
  ...Array.from({ length: 12 }, () => new Paragraph(`The total of chapter ${number} is ${total}. `.repeat(6))),
];
const report = new Document({ sections: [{ children: [1, 2, 3, 4, 5, 6].flatMap(chapter) }] });
writeFileSync('report.docx', await Packer.toBuffer(report));

/**
 * The total is a formula without a stored result, so a reader has to calculate it to show 41.
 */
const sheet = utils.aoa_to_sheet([
  ['Month', 'Costs'],
  ['January', 12],
  ['February', 29],
  ['Total', { t: 'n', f: 'SUM(B2:B3)' }],
]);
writeFileSync('budget.xlsx', write({ SheetNames: ['Costs'], Sheets: { Costs: sheet } }, { type: 'buffer' }));

const deck = new PptxGenJS();
deck.addSlide().addText('Results of the year', { x: 1, y: 1, w: 8, h: 1, fontSize: 32 });
await deck.writeFile({ fileName: 'deck.pptx' });

// Given as bytes, because a string would be written as UTF-8.
writeFileSync('people.csv', Buffer.from('d0d5c3fb2cb3c7cad00ad5c5ceb02cb1b1bea90a', 'hex'));
writeFileSync('flow.mmd', 'flowchart LR\n  Idea --> Plan --> Work\n');
writeFileSync('logo.svg', '<svg viewBox="0 0 40 20"><circle cx="10" cy="10" r="8" fill="teal"/></svg>');
writeFileSync('notes.md', '# Notes\n\nAll *chapters* are there.\n');
writeFileSync('tool.py', 'def total(costs):\n    return sum(costs)\n');

// The space and the "#" must be escaped in a URL, or the part after "#" would be taken for a
// fragment.
mkdirSync('site #1', { recursive: true });
writeFileSync(
  'site #1/index.html',
  '<!doctype html><title>Our site</title><script type="module" src="page.js"></script><input autofocus>',
);
// Shows that the script was loaded, then grabs the focus for its input 20 times a second.
writeFileSync(
  'site #1/page.js',
  'document.body.append("The page works"); setInterval(() => document.querySelector("input").focus(), 50);',
);

writeFileSync('paper.pdf', pdfOf('A paper'));

/**
 * Writes a one-page PDF by hand. The text goes in unescaped and lengths are counted in characters,
 * so it must be plain ASCII without parentheses or backslashes.
 */
function pdfOf(text) {
  const stream = `BT /F1 24 Tf 72 700 Td (${text}) Tj ET`;
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>',
    `<</Length ${stream.length}>>stream\n${stream}\nendstream`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
  ];
  let file = '%PDF-1.4\n';
  // Notes where each object starts before appending it, as the table of references needs byte
  // offsets. The first object follows the 9 characters of the header, so its entry begins with
  // 0000000009.
  const places = objects.map((object, index) => {
    const place = file.length;
    file += `${index + 1} 0 obj${object}endobj\n`;
    // An entry must be exactly 20 bytes long, which is why a space stands before the line break.
    return `${String(place).padStart(10, '0')} 00000 n \n`;
  });
  // Five objects and the free entry 0 make 6.
  const size = objects.length + 1;
  // `file` still ends where the table begins, so its length is the offset that `startxref` needs.
  return `${file}xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}trailer<</Size ${size}/Root 1 0 R>>\nstartxref\n${file.length}\n%%EOF`;
}
