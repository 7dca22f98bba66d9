// What a preview costs beside the library that reads its file, and whether typing goes on meanwhile.
import { setTimeout as sleep } from 'node:timers/promises';
import { utils, write } from '@e965/xlsx';
import JSZip from 'jszip';
import { compare, median } from './support/compare.mjs';
import { openPage } from './support/page.mjs';

/**
 * Generates sample files, puts them into a test page and measures there how soon a preview
 * appears, how smoothly a sheet scrolls and how quickly a typed key is painted. Opening is
 * compared with calls in the page's bare object, scrolling with a small sheet, and typing with the
 * same typing while nothing opens. The order matters: the moving sign and the key listener are
 * installed after the first three comparisons and stay for the typing.
 */
const SENTENCE = 'The quarterly review shows that demand grew in all regions, while costs stayed within the plan. ';

async function documentOf(pages) {
  const zip = new JSZip();
  // 18 paragraphs are reckoned to a page, so 200 pages need 3,600.
  const paragraphs = Array.from(
    { length: pages * 18 },
    (_, index) => `<w:p><w:r><w:t>${index}: ${SENTENCE.repeat(2)}</w:t></w:r></w:p>`,
  );
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument';
  zip.file('[Content_Types].xml', '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"/>');
  zip.file(
    '_rels/.rels',
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="r" Type="${type}" Target="word/document.xml"/></Relationships>`,
  );
  zip.file(
    'word/document.xml',
    `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${paragraphs.join('')}
      <w:sectPr><w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1440" w:bottom="1440" w:left="1440" w:right="1440"/></w:sectPr>
    </w:body></w:document>`,
  );
  return zip.generateAsync({ type: 'nodebuffer', compression: 'DEFLATE' });
}

function workbookOf(rows) {
  // Row 3 becomes 3, 'name 3', 4.5, 'x', 'y'. Its name is what showsRows looks for later.
  const sheet = utils.aoa_to_sheet(Array.from({ length: rows }, (_, row) => [row, `name ${row}`, row * 1.5, 'x', 'y']));
  return Buffer.from(write({ SheetNames: ['One'], Sheets: { One: sheet } }, { type: 'array', compression: true }));
}

const text = name => Buffer.from(`# ${name}\n\n${SENTENCE.repeat(20)}\n\n`.repeat(200));
/**
 * Each entry holds the artifact type that the preview is shown with and the content of the file.
 */
const files = {
  'report.docx': ['document', await documentOf(200)],
  'large.xlsx': ['document', workbookOf(100_000)],
  'small.xlsx': ['document', workbookOf(100)],
  'notes.md': ['markdown', text('notes')],
  'log.txt': ['text', Buffer.from(`${SENTENCE}\n`.repeat(20_000))],
  'code.js': ['code', Buffer.from('const value = compute(1, "two");\n'.repeat(20_000))],
  'flow.mmd': ['mermaid', Buffer.from('flowchart LR\n  A --> B --> C --> A')],
  'drawing.svg': [
    'svg',
    Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><circle r="9"/></svg>'),
  ],
};

const { page, close } = await openPage('bench/previews');
await page.waitForFunction(() => 'bare' in window && 'previews' in window);
for (const [name, [, content]] of Object.entries(files)) {
  // The bytes travel as base64 because arguments to evaluate have to be serializable.
  await page.evaluate((path, content) => previews.put(path, content), `/${name}`, content.toString('base64'));
}

let count = 0;
/**
 * The counter gives each call a new id and path, so showing the same file again counts as a new
 * preview.
 */
const show = name =>
  page.evaluate(
    (type, fileName, id) => previews.show({ id, type, fileName, filePath: `/${fileName}?${id}` }),
    files[name][0],
    name,
    `${count++}`,
  );
await page.evaluate(() => {
  // The same file under another name is another preview.
  const { show } = previews;
  // The path '/notes.md?7' becomes '/notes.md', the one the content was put under, while the id
  // stays different. The artifact used to clear the view has no path, hence the optional chaining.
  previews.show = artifact => show({ ...artifact, filePath: artifact.filePath?.split('?')[0] });
});

/** From the press until something fits the condition. */
async function openedAfter(name, isThere) {
  // Another artifact replaces the old preview first; otherwise the condition could already be true
  // when the clock starts.
  await page.evaluate(() => previews.show({ id: 'none', type: 'local-service', url: 'nothing' }));
  await sleep(200);
  // This is not awaited yet: the page has to be looking before show is called. The condition
  // arrives as source text, is turned back into a function and is called once per frame.
  const shown = page.evaluate(
    condition =>
      new Promise(done => {
        const started = performance.now();
        const look = () =>
          new Function(`return ${condition}`)()() ? done(performance.now() - started) : requestAnimationFrame(look);
        requestAnimationFrame(look);
      }),
    isThere.toString(),
  );
  await show(name);
  return shown;
}

const bytesOf = name =>
  `Uint8Array.from(atob(${JSON.stringify(files[name][1].toString('base64'))}), char => char.charCodeAt(0)).buffer`;
// The baselines find their bytes decoded in the page, so decoding does not count in their time.
for (const name of ['report.docx', 'large.xlsx']) await page.evaluate(`window['${name}'] = ${bytesOf(name)}`);

const showsPages = () => {
  // The document is drawn in a frame of its own. A section inside a hidden container does not
  // count as a visible page.
  const frame = document.querySelector('iframe[srcdoc]')?.contentDocument;
  return !!frame?.querySelector('div:not([style*="hidden"]) > div > section');
};
await compare({
  name: 'document of 200 pages, press to first page',
  limit: 2,
  rounds: 3,
  ours: () => openedAfter('report.docx', showsPages),
  bare: () => page.evaluate(() => bare.docx(window['report.docx'])),
});

const showsRows = () => !!document.querySelector('[title="name 3"]');
await compare({
  name: 'sheet of 100,000 rows, press to first rows',
  limit: 1.2,
  rounds: 3,
  ours: () => openedAfter('large.xlsx', showsRows),
  bare: () => page.evaluate(() => bare.sheet(window['large.xlsx'])),
});

/** The middle frame while a sheet is scrolled as fast as a wheel can. */
async function scroll(name) {
  await openedAfter(name, showsRows);
  // The rest of the opening should be over before frames are measured.
  await sleep(1500);
  return page.evaluate(async () => {
    const scroller = document.querySelector('.overflow-auto[tabindex]');
    const times = [];
    for (let frame = 0; frame < 90; frame++) {
      const started = performance.now();
      // The remainder leads back towards the top: with a range of 1,000, position 800 goes on to
      // 200.
      scroller.scrollTop = (scroller.scrollTop + 400) % (scroller.scrollHeight - scroller.clientHeight);
      await new Promise(done => requestAnimationFrame(() => setTimeout(done)));
      times.push(performance.now() - started);
    }
    // Of the 90 sorted times, index 45 is the upper of the two middle ones.
    return times.sort((a, b) => a - b)[45];
  });
}
await compare({
  name: 'scrolling that sheet, one frame',
  limit: 1.1,
  rounds: 3,
  ours: () => scroll('large.xlsx'),
  bare: () => scroll('small.xlsx'),
});

await page.evaluate(() => {
  // A still page paints at once, one in which something moves at the screen's beat. In a task at work something moves.
  const sign = document.body.appendChild(document.createElement('i'));
  const move = time => {
    sign.textContent = '.'.repeat(1 + (time % 3));
    requestAnimationFrame(move);
  };
  requestAnimationFrame(move);
  window.delays = [];
  // The event's timestamp and performance.now share one clock, so the delay includes the time a
  // key waited for a busy page.
  addEventListener('keydown', ({ timeStamp }) => {
    requestAnimationFrame(() => setTimeout(() => delays.push(performance.now() - timeStamp)));
  });
});

/** The middle delay of a key in the text area below the preview, while that opens. */
async function type(name) {
  await page.evaluate(() => previews.show({ id: 'none', type: 'local-service', url: 'nothing' }));
  await sleep(200);
  await page.focus('textarea');
  // Emptying the array in place drops the delays of earlier rounds and keeps the one the listener
  // writes to.
  await page.evaluate(() => delays.splice(0));
  // Without a name nothing opens, which makes the baseline.
  if (name) await show(name);
  for (let key = 0; key < 40; key++) {
    await page.keyboard.press('a');
    await sleep(20 + Math.random() * 16); // at any moment of a frame
  }
  return median(await page.evaluate(() => delays));
}
// An argument such as 'notes.md,log.txt' limits this last part to those files. The small sheet is
// left out, as it serves as the baseline for scrolling.
for (const name of (process.argv[2]?.split(',') ?? Object.keys(files)).filter(name => name !== 'small.xlsx')) {
  await compare({
    name: `key press to next paint while ${name} opens`,
    limit: 1.25,
    rounds: 3,
    ours: () => type(name),
    bare: () => type(),
  });
}
await close();
