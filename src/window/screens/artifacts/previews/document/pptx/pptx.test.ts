// @vitest-environment happy-dom
import JSZip from 'jszip';
import { expect, test } from 'vitest';
import { getSlideScale } from './fitSlide';
import { fixPptxData } from './fixPptxData';
import { parsePptxSlides } from './parsePptxSlides';
import { getRelativeZipPath, resolveRelationshipTarget } from './zipPaths';

const IMAGE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/image';
/**
 * The prefix r must be bound for the XML to parse, but slidesInOrder reads "r:id" by its written
 * name, so a short value will do.
 */
const NAMESPACES =
  'xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main" xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:r="r"';
/**
 * Just the leading bytes that detectImageExtension compares, not pictures that could be shown.
 */
const PNG = new Uint8Array([0x89, 0x50, 0x4e, 0x47]);
const JPEG = new Uint8Array([0xff, 0xd8, 0xff, 0]);

async function archiveOf(files: Record<string, string | Uint8Array>): Promise<Uint8Array> {
  const zip = new JSZip();
  for (const [name, content] of Object.entries(files)) zip.file(name, content);
  return zip.generateAsync({ type: 'uint8array' });
}

/**
 * Ids count from r0 in the order of the targets, and the slides in the tests refer to them by
 * these names.
 */
const relationships = (...targets: string[]) =>
  `<Relationships>${targets
    .map((target, index) => `<Relationship Id="r${index}" Type="${IMAGE}" Target="${target}"/>`)
    .join('')}</Relationships>`;

test('a presentation is mended: missing parts, names of pictures, backgrounds and flat rows', async () => {
  // The background points to r0, which is photo.png, a picture that gets copied. The only shape
  // has the id 7, so the one added for the background is expected to take 8.
  const slide = `<p:sld ${NAMESPACES}><p:cSld><p:bg><p:bgPr><a:blipFill><a:blip r:embed="r0"/></a:blipFill></p:bgPr></p:bg>
    <p:spTree><p:grpSpPr/><p:sp><p:nvSpPr><p:cNvPr id="7" name="x"/></p:nvSpPr></p:sp><a:tr h="0"/></p:spTree></p:cSld></p:sld>`;
  // One archive carries several defects: an override for slide9, which has no part, a JPEG named
  // ".png", a folder written "Media", and relationships that are no XML and must not stop the
  // rest.
  const fixed = await fixPptxData(
    await archiveOf({
      '[Content_Types].xml':
        '<Types><Default Extension="png" ContentType="image/png"/><Override PartName="/ppt/slides/slide1.xml"/><Override PartName="/ppt/slides/slide9.xml"/></Types>',
      'ppt/slides/slide1.xml': slide,
      'ppt/slides/_rels/slide1.xml.rels': relationships('../media/photo.png', '/ppt/media/image3.png'),
      'ppt/slides/_rels/slide2.xml.rels': relationships('../media/photo.png', '../Media/other.jpeg'),
      'ppt/slides/_rels/slide3.xml.rels': '<broken',
      'ppt/media/photo.png': JPEG,
      'ppt/media/image3.png': PNG,
      'ppt/Media/other.jpeg': PNG,
    }),
  );
  const zip = await JSZip.loadAsync(fixed);
  const text = (name: string) => zip.file(name)!.async('text');
  const targets = async (name: string) =>
    [...(await text(name)).matchAll(/Target="([^"]*)"/g)].map(([, target]) => target);
  // photo.png holds JPEG bytes, so its copy ends in ".jpg". image3.png keeps its name, and only
  // its absolute target becomes relative.
  expect(await targets('ppt/slides/_rels/slide1.xml.rels')).toEqual([
    '../media/image_crubel_1.jpg',
    '../media/image3.png',
  ]);
  // The second slide shares the first copy of photo.png. other.jpeg holds PNG bytes and becomes
  // the second copy.
  expect(await targets('ppt/slides/_rels/slide2.xml.rels')).toEqual([
    '../media/image_crubel_1.jpg',
    '../media/image_crubel_2.png',
  ]);
  // Only "jpg" is added, before the first override, as "png" was declared already. The override of
  // slide9 is gone.
  expect(await text('[Content_Types].xml')).toBe(
    '<Types><Default Extension="png" ContentType="image/png"/><Default Extension="jpg" ContentType="image/jpeg"/><Override PartName="/ppt/slides/slide1.xml"/></Types>',
  );
  const mended = await text('ppt/slides/slide1.xml');
  expect(mended).toContain('<a:tr h="370840"');
  expect(mended.match(/Background Fallback r0/g)).toHaveLength(1);
  expect(mended).toMatch(/<p:cNvPr id="8" /);
  // The archive has no ppt/presentation.xml, so this size, 16 to 9, cannot come from there.
  expect(mended).toMatch(/<a:ext cx="9144000" cy="5143500"/);

  // Mending a mended file must not lay a second picture over the background.
  const again = await JSZip.loadAsync(await fixPptxData(fixed));
  expect((await again.file('ppt/slides/slide1.xml')!.async('text')).match(/Background Fallback r0/g)).toHaveLength(1);
});

test('slides show their number where a program has left a word for it', async () => {
  const field = (type: string, text: string) => `<a:fld type="${type}"><a:rPr/><a:t>${text}</a:t></a:fld>`;
  // The word in the date field has to survive, because only fields of the type "slidenum" are
  // filled in.
  const first = `<p:sld ${NAMESPACES}>${field('datetime', 'May')}${field('slidenum', '&lt;number&gt;')}</p:sld>`;
  // The presentation lists r1 before r0, so slide2.xml comes first and slide1.xml second. The word
  // in slide1.xml therefore becomes 2, while the 7 in slide2.xml is a number already and stays.
  const fixed = await fixPptxData(
    await archiveOf({
      'ppt/presentation.xml': `<p:presentation ${NAMESPACES}><p:sldId r:id="r1"/><p:sldId r:id="r0"/></p:presentation>`,
      'ppt/_rels/presentation.xml.rels': relationships('slides/slide1.xml', 'slides/slide2.xml'),
      'ppt/slides/slide1.xml': first,
      'ppt/slides/slide2.xml': `<p:sld ${NAMESPACES}>${field('slidenum', '7')}</p:sld>`,
    }),
  );
  const texts = (await parsePptxSlides(fixed)).map(({ texts }) => texts);
  // parsePptxSlides goes by file names, not by the presentation's list, so the text of slide1.xml
  // still stands first.
  expect(texts).toEqual([['May', '2'], ['7']]);
});

test('the texts of slides, in the order of their numbers', async () => {
  // slide10 is written first and yet comes out last, with index 2 and not 10. Its only text is
  // blank and is filtered out, but the slide itself remains.
  const bytes = await archiveOf({
    'ppt/slides/slide10.xml': '<a:t> </a:t>',
    'ppt/slides/slide2.xml': '<a:t>R&amp;D &#x4e2d;</a:t><a:t>b</a:t>',
  });
  expect(await parsePptxSlides(bytes)).toEqual([
    { index: 1, texts: ['R&D 中', 'b'] },
    { index: 2, texts: [] },
  ]);
});

// The cases cover an escaped space, an absolute target, and the relationships of the archive
// itself, which have no folder to start from.
test.each([
  ['ppt/slides/_rels/slide1.xml.rels', '../media/a%20b.png', 'ppt/media/a b.png'],
  ['ppt/slides/_rels/slide1.xml.rels', '/ppt/media/a.png', 'ppt/media/a.png'],
  ['_rels/.rels', 'ppt/./presentation.xml', 'ppt/presentation.xml'],
])('from %s to %s', (relsPath, target, path) => expect(resolveRelationshipTarget(relsPath, target)).toBe(path));

test('a path from one folder to another', () => {
  // The shared "ppt" falls away and one step leads up out of "slides". From the root there is
  // nothing to climb.
  expect(getRelativeZipPath('ppt/slides', 'ppt/media/a.png')).toBe('../media/a.png');
  expect(getRelativeZipPath('', 'ppt/media/a.png')).toBe('ppt/media/a.png');
});

// In turn: 450 / 600 = 0.75; 690 / 600 is held at 1 and doubled by the zoom; a wide pane fits only
// about 0.51 but is raised to 1; a large one would fit about 2.55 and is held at 1.7.
test.each([
  [{ frameWidth: 500, width: 450, height: 300 }, 1, 0.75],
  [{ frameWidth: 700, width: 690, height: 300 }, 2, 2],
  [{ frameWidth: 800, width: 400, height: 200 }, 1, 1],
  [{ frameWidth: 2000, width: 1800, height: 1000 }, 1, 1.7],
])('a slide in %j, %j times enlarged', (pane, zoomFactor, scale) =>
  expect(getSlideScale(pane, 9 / 16, zoomFactor)).toBe(scale),
);
