/*
 * Collects the text runs of each slide straight from its XML, without drawing anything. Slides are
 * sorted by the number in their file name and then counted by position, so gaps in the names do
 * not show.
 */
import JSZip from 'jszip';
import { DocumentFailure } from '../file/failure';

export interface SlideText {
  /** From 1. */
  index: number;
  texts: string[];
}

/**
 * Compared as numbers, because as text "slide10" would come before "slide2".
 */
const numberOf = (name: string) => Number(/\d+/.exec(name)![0]);

/** What is written on the slides, for when nothing else of them can be shown. */
export async function parsePptxSlides(bytes: ArrayBuffer | Uint8Array): Promise<SlideText[]> {
  const zip = await JSZip.loadAsync(bytes);
  // Documents and workbooks are archives, too.
  if (zip.file(/^ppt\//).length === 0) throw new DocumentFailure('artifactDocumentDamaged');
  const slides = zip.file(/^ppt\/slides\/slide\d+\.xml$/).sort((a, b) => numberOf(a.name) - numberOf(b.name));
  return Promise.all(
    slides.map(async (slide, index) => {
      const texts = [...(await slide.async('text')).matchAll(/<a:t>([^<]*)<\/a:t>/g)].map(([, text]) => decode(text!));
      return { index: index + 1, texts: texts.filter(text => text.trim()) };
    }),
  );
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

/**
 * Everything is replaced in one pass, so "&amp;lt;" ends as "&lt;" and not as "<". Unknown names
 * and codes above 0x10ffff stay as written; fromCodePoint would throw on the latter.
 */
const decode = (text: string) =>
  text.replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (reference, hex, decimal, name) => {
    if (name) return ENTITIES[name] ?? reference;
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
    return code <= 0x10ffff ? String.fromCodePoint(code) : reference;
  });
