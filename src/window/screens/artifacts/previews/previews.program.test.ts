/*
 * Tries the previews in a real browser page, with files made on the spot. Each test puts a file on
 * the page's disk through `show` and then waits for what a reader would see. The page, the local
 * server and the version counter are shared, so the tests run on one page in turn, and what one
 * has shown is still there when the next begins. The server stands for the outside world and notes
 * every request that reaches it.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { utils, write } from '@e965/xlsx';
import { openPreviewPage } from '@support/builtPage';
import JSZip from 'jszip';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

let page: Page;
let close: () => Promise<void>;
let stranger: Server;
let address: string;
/**
 * Paths of all requests to the local server. It is never emptied, so a request caused by any
 * earlier test would show up as well.
 */
const calls: (string | undefined)[] = [];

beforeAll(async () => {
  stranger = createServer((request, response) => {
    calls.push(request.url);
    response.end();
  });
  // Port 0 lets the system choose a free one, which can be read only after the server listens.
  await new Promise<void>(resolve => stranger.listen(0, '127.0.0.1', resolve));
  address = `http://127.0.0.1:${(stranger.address() as AddressInfo).port}`;
  ({ page, close } = await openPreviewPage());
});
afterAll(async () => {
  await close();
  stranger.close();
});

let version = 0;

/** Puts a file on the disk of the page, and shows it or what has become of it. */
async function show(type: string, fileName: string, content: string | Uint8Array): Promise<void> {
  // No content is given, so the renderers have to read the file. The version grows with each call,
  // which makes a second file under the same path count as a change.
  const file = { type, fileName, filePath: `/w/${fileName}`, contentVersion: ++version };
  // Arguments reach the page as JSON, which would not keep a byte array as it is, so text and
  // bytes alike travel as base64.
  await page.evaluate(
    (file, content) => {
      window.previews.put(file.filePath, content);
      window.previews.show(file as never);
    },
    file,
    Buffer.from(content).toString('base64'),
  );
}

const RELATIONSHIPS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const WORD = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
const paragraph = (text: string, properties = '') =>
  `<w:p>${properties}<w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`;

/**
 * Packs a small Word file around the given body. The colour goes into the style sheet unescaped,
 * so that a test can put more than a colour there.
 */
function documentOf(body: string, colour = '00FF00'): Promise<Uint8Array> {
  const zip = new JSZip();
  // The ids given here are what the body's `r:id` attributes refer to: `web` and `script` for
  // links, `footer` for a section's footer.
  const relationship = (id: string, type: string, target: string, more = '') =>
    `<Relationship Id="${id}" Type="${RELATIONSHIPS}/${type}" Target="${target}" ${more}/>`;
  const relationships = (...list: string[]) =>
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${list.join('')}</Relationships>`;
  zip.file('[Content_Types].xml', '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"/>');
  zip.file('_rels/.rels', relationships(relationship('r1', 'officeDocument', 'word/document.xml')));
  zip.file(
    'word/_rels/document.xml.rels',
    relationships(
      relationship('web', 'hyperlink', 'https://example.com/', 'TargetMode="External"'),
      relationship('script', 'hyperlink', 'javascript:alert(1)', 'TargetMode="External"'),
      relationship('styles', 'styles', 'styles.xml'),
      relationship('footer', 'footer', 'footer.xml'),
    ),
  );
  zip.file(
    'word/styles.xml',
    `<w:styles xmlns:w="${WORD}"><w:style w:type="paragraph" w:styleId="s"><w:rPr><w:color w:val="${colour}"/></w:rPr></w:style></w:styles>`,
  );
  // The long form of a field, without a stored result. The footer has the page number in the short
  // form with a stored 1, so that correct numbers on later pages must have been worked out.
  const field = (name: string) =>
    `<w:r><w:fldChar w:fldCharType="begin"/><w:instrText>${name}</w:instrText><w:fldChar w:fldCharType="end"/></w:r>`;
  zip.file(
    'word/footer.xml',
    `<w:ftr xmlns:w="${WORD}"><w:p><w:r><w:t>No </w:t></w:r><w:fldSimple w:instr="PAGE"><w:r><w:t>1</w:t></w:r></w:fldSimple><w:r><w:t>/</w:t></w:r>${field('NUMPAGES')}</w:p></w:ftr>`,
  );
  // Sizes are in twentieths of a point. A page of 8000 by 6000 is 400 by 300 points, and margins
  // of 700 leave 230 points of height for the text. The section at the end applies to whatever
  // follows the last section in `body`.
  zip.file(
    'word/document.xml',
    `<w:document xmlns:w="${WORD}" xmlns:r="${RELATIONSHIPS}"><w:body>${body}<w:sectPr>
      <w:footerReference w:type="default" r:id="footer"/><w:pgSz w:w="8000" w:h="6000"/>
      <w:pgMar w:top="700" w:bottom="700" w:left="700" w:right="700" w:header="300" w:footer="300"/>
    </w:sectPr></w:body></w:document>`,
  );
  return zip.generateAsync({ type: 'uint8array' });
}

/** The texts of the pages of a document, once all of them are there. */
const pagesOf = (first: string) =>
  page
    .waitForFunction(
      first => {
        // The frame may not have a body yet, which gives an empty list and another try. The count
        // in the window's own text tells that all pages are there, and `first` tells the new
        // document from the one shown before.
        const body = document.querySelector('iframe')?.contentDocument?.body;
        const pages = [...(body?.querySelectorAll<HTMLElement>('div:not([style*="hidden"]) > div > section') ?? [])];
        const isWhole = document.body.textContent?.includes(`${pages.length} page`);
        return isWhole && pages[0]?.textContent?.includes(first) && pages.map(({ textContent }) => textContent);
      },
      {},
      first,
    )
    .then(found => found.jsonValue() as Promise<string[]>);

test('a document is parted into pages, follows its file, and its reader stays where they are', async () => {
  const lines = Array.from({ length: 60 }, (_, line) => paragraph(`line ${line};`)).join('');
  const pageBreak = '<w:p><w:r><w:br w:type="page"/></w:r></w:p>';
  await show('document', 'a.docx', await documentOf(paragraph('cover') + pageBreak + lines));
  const pages = await pagesOf('cover');
  // The cover takes a page of its own because of the break, so the sixty lines must fill at least
  // three more.
  expect(pages.length).toBeGreaterThan(3);
  expect(pages[0]).toBe(`coverNo 1/${pages.length}`);
  expect(pages.at(-1)).toMatch(new RegExp(`line 59;No ${pages.length}/${pages.length}$`));
  // Joined across the pages, the lines must come once each and in order, so none is lost or
  // doubled where a page ends.
  const all = pages.join('').match(/line \d+;/g);
  expect(all).toEqual(Array.from({ length: 60 }, (_, line) => `line ${line};`));

  const scrollTop = () => page.$eval('iframe', frame => frame.contentDocument!.documentElement.scrollTop);
  await page.$eval('iframe', frame => frame.contentDocument!.documentElement.scrollTo(0, 500));
  // Same path and same length, only the first page differs. Waiting for its new word makes sure
  // that the position is read from the new document.
  await show('document', 'a.docx', await documentOf(paragraph('corrected') + pageBreak + lines));
  await pagesOf('corrected');
  expect(await scrollTop()).toBe(500);
});

test('a section numbers its pages as it says, with the footer of the one before it', async () => {
  const size = '<w:pgSz w:w="8000" w:h="6000"/>';
  // A section's settings stand in its last paragraph. This one ends the front matter, which counts
  // from 4 in small Roman numerals.
  const front = `<w:p><w:pPr><w:sectPr><w:footerReference w:type="default" r:id="footer"/>${size}<w:pgNumType w:fmt="lowerRoman" w:start="4"/></w:sectPr></w:pPr></w:p>`;
  // Names no footer, so the one of the front matter has to carry on, while the count starts again
  // at 1.
  const main = `<w:p><w:pPr><w:sectPr>${size}<w:pgNumType w:start="1"/></w:sectPr></w:pPr></w:p>`;
  const pageBreak = '<w:p><w:r><w:br w:type="page"/></w:r></w:p>';
  const moved = `<w:p><w:moveTo w:id="1"><w:r><w:t>foreword</w:t></w:r></w:moveTo></w:p>`;
  const body = [moved, pageBreak, paragraph('thanks'), front, paragraph('chapter'), main];
  await show('document', 'sections.docx', await documentOf(body.join('') + paragraph('end')));
  // The last section sets no start and goes on from 1 to 2. The number after the stroke counts the
  // pages of the whole document, whatever the sections say.
  expect(await pagesOf('foreword')).toEqual(['forewordNo iv/4', 'thanksNo v/4', 'chapterNo 1/4', 'endNo 2/4']);
});

test('beside a wider page, the others stay in the middle when the view is resized or zoomed', async () => {
  const size = (width: number) => `<w:pgSz w:w="${width}" w:h="6000"/>`;
  const section = (width: number) => `<w:p><w:pPr><w:sectPr>${size(width)}</w:sectPr></w:pPr></w:p>`;
  const body = paragraph('upright') + section(12_240) + paragraph('wide') + section(24_000);
  // Starts narrow, so that the later change to 1000 pixels is a real resize of a document already
  // shown.
  await page.setViewport({ width: 400, height: 600 });
  await show('document', 'wide.docx', await documentOf(body));
  await pagesOf('upright');
  // Left and right edge of a centred page add up to the width of the view: 92 and 908 in 1000. A
  // difference below 20 allows the middle to be off by less than 10 pixels.
  const isCentred = (least: number) => {
    const { contentDocument, clientWidth } = document.querySelector('iframe')!;
    const { left, right, width } = contentDocument!.querySelector('section')!.getBoundingClientRect();
    return width > least && Math.abs(left + right - clientWidth) < 20;
  };
  await page.setViewport({ width: 1000, height: 700 });
  // A width of 12,240 is 612 points or 816 pixels, just above this bound. The 850 further down can
  // be reached only by zooming in.
  await page.waitForFunction(isCentred, {}, 800);
  await page.$eval('iframe', frame => {
    frame.contentDocument!.dispatchEvent(new WheelEvent('wheel', { ctrlKey: true, deltaY: -100, cancelable: true }));
  });
  await page.waitForFunction(isCentred, {}, 850);
});

test('nothing foreign gets out of its place, or asks anybody for anything', async () => {
  // The text area lies outside the preview, so its background would change if a foreign `*` rule
  // reached the window's page.
  const before = await page.$eval('textarea', area => getComputedStyle(area).backgroundImage);
  // Pasted into a style sheet as it stands, this would end the colour's rule, add one for every
  // element, and open another to take up the closing brace.
  const attack = `0;} * {background: url(${address}/docx) red !important} .x {a: b`;
  const link = (id: string) => `<w:hyperlink r:id="${id}"><w:r><w:t>${id} link</w:t></w:r></w:hyperlink>`;
  const body = `${paragraph('attack')}<w:p>${link('script')}${link('web')}</w:p>`;
  await show('document', 'b.docx', await documentOf(body, attack));
  await pagesOf('attack');
  await page.$eval('iframe', frame => {
    // Both links are clicked, but only the web address may arrive in `opened`.
    for (const link of frame.contentDocument!.querySelectorAll('a')) link.click();
  });
  await page.waitForFunction(() => window.previews.opened.length > 0);
  expect(await page.evaluate(() => window.previews.opened)).toEqual(['https://example.com/']);

  // Every way out has a path of its own, so an entry in `calls` would name the part that asked.
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><style>* {background: url(${address}/svg) red !important}</style>
    <image href="${address}/image"/><script>fetch('${address}/script')</script><rect width="9" height="9"/></svg>`;
  await show('svg', 'a.svg', drawing);
  await page.waitForSelector('img[src^="blob:"]');
  await show('mermaid', 'a.mmd', `classDiagram\n class A\n style A fill:#f9f,background:url("${address}/style")\n`);
  // The minus button comes with the finished picture, so the diagram has been drawn by then. The
  // next one is expected to end in the error message instead.
  await page.waitForFunction(() => document.querySelector('button')?.textContent === '−');
  await show('mermaid', 'b.mmd', `flowchart LR\n C@{ img: "${address}/shape", h: 60, w: 60 }\n`);
  await page.waitForFunction(() => document.body.textContent?.includes('Mermaid render error'));

  expect(await page.$eval('textarea', area => getComputedStyle(area).backgroundImage)).toBe(before);
  // Checked last, after every preview above has had its chance to ask.
  expect(calls).toEqual([]);
});

test('a drawing that was written for a page is shown, too', async () => {
  // Without a namespace and with `&nbsp;` this is no valid SVG file. It has to go through the HTML
  // parser in `loadDrawing`, and its size must survive that.
  await show('svg', 'odd.svg', '<svg width="30" height="20"><text y="9">a&nbsp;b</text></svg>');
  const picture = await page.waitForSelector('img[src^="blob:"]');
  expect(await picture!.evaluate(image => [image.naturalWidth, image.naturalHeight])).toEqual([30, 20]);
});

test('a sheet of many rows has only those on the page that can be seen', async () => {
  const sheet = utils.aoa_to_sheet(Array.from({ length: 5_000 }, (_, row) => [`row ${row}`, row]));
  const bytes = write({ SheetNames: ['One'], Sheets: { One: sheet } }, { type: 'array', bookType: 'xlsx' });
  await show('document', 'a.xlsx', new Uint8Array(bytes));
  await page.waitForFunction(() => document.body.textContent?.includes('5,000 rows'));
  const scroller = '.overflow-auto[tabindex]';
  // Far fewer cells than rows. Scrolling to the end must then bring the last row, 4999, onto the
  // page.
  expect(await page.$$eval('[title^="row "]', cells => cells.length)).toBeLessThan(100);
  await page.$eval(scroller, element => element.scrollTo(0, element.scrollHeight));
  await page.waitForSelector('[title="row 4999"]');
});

// The first archive holds 30 MiB of zeros, which deflate to very little, so its size on disk would
// not give it away.
test.each([
  ['an archive that unpacks without end', 'bomb.docx', () => new Uint8Array(30 << 20), 'too large to be shown'],
  ['a document that calls itself a presentation', 'c.pptx', () => '<document/>', 'not what its name says'],
  ['a picture that calls itself a document', 'c.docx', undefined, 'not what its name says'],
  ['a document with a password', 'd.docx', undefined, 'protected with a password'],
])('%s says why it is not shown', async (_name, fileName, text, reason) => {
  const zip = new JSZip();
  if (text) zip.file('word/document.xml', text());
  // These two files consist of four bytes and nothing else, so the reason must be found from the
  // beginning of the file alone.
  const starts = { 'c.docx': [0x89, 0x50, 0x4e, 0x47], 'd.docx': [0xd0, 0xcf, 0x11, 0xe0] } as Record<string, number[]>;
  const archive = await zip.generateAsync({ type: 'uint8array', compression: 'DEFLATE' });
  await show('document', fileName, starts[fileName] ? new Uint8Array(starts[fileName]) : archive);
  await page.waitForFunction(reason => document.body.textContent?.includes(reason), {}, reason);
});
