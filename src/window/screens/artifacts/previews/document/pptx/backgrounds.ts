/*
 * Adds a picture shape the size of the slide for background images, working directly on the XML in
 * the zip. For each relationship file it finds the slide, inserts a shape for each listed
 * background that has none yet, and writes the slide back. The marker name ties a shape to its
 * image, so running it again adds nothing twice.
 */
import type JSZip from 'jszip';
import { parseXml, serializeXml } from './xml';
import { getSlidePathFromRelsPath } from './zipPaths';

const PPTX_PRESENTATION_NS = 'http://schemas.openxmlformats.org/presentationml/2006/main';
const PPTX_DRAWING_NS = 'http://schemas.openxmlformats.org/drawingml/2006/main';
const FALLBACK_NAME = 'Kelvra Vorlo Code Background Fallback ';

interface SlideSize {
  cx: string;
  cy: string;
}

/** 16 to 9. */
const DEFAULT_SLIDE_SIZE: SlideSize = { cx: '9144000', cy: '5143500' };

/**
 * A missing file, element or attribute falls back to the default, width and height each on their
 * own.
 */
export async function getPptxSlideSize(zip: JSZip): Promise<SlideSize> {
  const text = await zip.file('ppt/presentation.xml')?.async('text');
  const size = text && parseXml(text)?.getElementsByTagName('p:sldSz')[0];
  if (!size) return DEFAULT_SLIDE_SIZE;
  return {
    cx: size.getAttribute('cx') || DEFAULT_SLIDE_SIZE.cx,
    cy: size.getAttribute('cy') || DEFAULT_SLIDE_SIZE.cy,
  };
}

/**
 * Background pictures that had to be copied are also put behind everything else on their slides, as shapes: readers find
 * those more surely. The ids are those of relationships, by the file that holds them.
 */
export async function addBackgroundImageFallbacks(
  zip: JSZip,
  copiedIds: ReadonlyMap<string, ReadonlySet<string>>,
): Promise<void> {
  // Spares reading the presentation when nothing was copied.
  if (copiedIds.size === 0) return;
  const size = await getPptxSlideSize(zip);
  for (const [relsPath, ids] of copiedIds) {
    const path = getSlidePathFromRelsPath(relsPath);
    const text = path && (await zip.file(path)?.async('text'));
    const slide = text && parseXml(text);
    // Slides without a new shape are not written, so they keep their exact text.
    if (path && slide && addToSlide(slide, ids, size)) zip.file(path, serializeXml(slide));
  }
}

function addToSlide(slide: XMLDocument, ids: ReadonlySet<string>, size: SlideSize): boolean {
  const tree = slide.getElementsByTagName('p:spTree')[0];
  // The first one in the document is that of the shape tree itself; those of nested groups come
  // later.
  const first = slide.getElementsByTagName('p:grpSpPr')[0];
  if (!tree || !first) return false;
  let hasChanged = false;
  for (const background of slide.getElementsByTagName('p:bgPr')) {
    const fill = background.getElementsByTagName('a:blipFill')[0];
    const id = fill?.getElementsByTagName('a:blip')[0]?.getAttribute('r:embed');
    if (!fill || !id || !ids.has(id) || hasBackgroundFallback(slide, id)) continue;
    // Later siblings are drawn on top, so the place right after the group properties is behind all
    // other shapes.
    first.after(createBackgroundFallbackPic(slide, id, fill, size));
    hasChanged = true;
  }
  return hasChanged;
}

/**
 * Compares the whole name, marker and id, so it must be built just as in
 * createBackgroundFallbackPic.
 */
const hasBackgroundFallback = (slide: XMLDocument, id: string) =>
  [...slide.getElementsByTagName('p:cNvPr')].some(shape => shape.getAttribute('name') === FALLBACK_NAME + id);

export function createBackgroundFallbackPic(slide: XMLDocument, id: string, fill: Element, size: SlideSize): Element {
  const create = (name: string, attributes: Record<string, string> = {}, children: Node[] = []) => {
    // The prefix picks the namespace. Without it the element would look right in the text, but
    // lookups by namespace would miss it.
    const element = slide.createElementNS(name.startsWith('p:') ? PPTX_PRESENTATION_NS : PPTX_DRAWING_NS, name);
    for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value);
    element.append(...children);
    return element;
  };
  // A picture needs its fill in the presentation namespace, so a new element is made around the
  // children. They are cloned, since appending the originals would take them out of the
  // background.
  const pictureFill = create(
    'p:blipFill',
    {},
    [...fill.childNodes].map(node => node.cloneNode(true)),
  );
  return create('p:pic', {}, [
    create('p:nvPicPr', {}, [
      create('p:cNvPr', { id: getNextSlideShapeId(slide), name: FALLBACK_NAME + id }),
      create('p:cNvPicPr'),
      create('p:nvPr'),
    ]),
    pictureFill,
    create('p:spPr', {}, [
      create('a:xfrm', {}, [create('a:off', { x: '0', y: '0' }), create('a:ext', { ...size })]),
      create('a:prstGeom', { prst: 'rect' }, [create('a:avLst')]),
    ]),
  ]);
}

function getNextSlideShapeId(slide: XMLDocument): string {
  // An id that is missing or not a number counts as 0: from 2, 7 and none the next is 8, and a
  // slide without shapes starts at 1.
  const ids = [...slide.getElementsByTagName('p:cNvPr')].map(shape => Number(shape.getAttribute('id')) || 0);
  return `${Math.max(0, ...ids) + 1}`;
}
