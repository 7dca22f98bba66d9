/*
 * Unpacks a presentation, repairs its parts and packs it again. Pictures are handled first, since
 * the background step needs the ids that now lead to copies, and the content types need the
 * endings those copies brought in. Texts come last and are edited with regular expressions instead
 * of a parsed document, so a slide without a match is not written back. All steps share one JSZip
 * object, and each works on what the earlier ones left in it.
 */
import JSZip from 'jszip';
import { getExtension } from '../../frame/filePaths';
import { toUnicodeBullet } from '../symbolFonts';
import { addBackgroundImageFallbacks } from './backgrounds';
import { createPptxPreviewMediaPath, detectImageExtension, ensureContentTypeDefaults, PPTX_MEDIA_DIR } from './media';
import { parseXml, serializeXml } from './xml';
import { getRelationshipSourceDir, getRelativeZipPath, resolveRelationshipTarget } from './zipPaths';

const CONTENT_TYPES = '[Content_Types].xml';
/**
 * The year is optional, so both spellings of the type pass, and the "$" keeps out longer types
 * that only begin this way.
 */
const PPTX_IMAGE_RELATIONSHIP_TYPE = /\/officeDocument(?:\/2006)?\/relationships\/image$/;

/** What a row gets that was written without a height. Readers would put all of them on one another. */
const DEFAULT_ROW_HEIGHT = '370840';

/** A field, and the text in it that is no number. */
const FIELD_WITHOUT_NUMBER = /(<a:fld\b[^<>]*>)((?:(?!<a:fld\b|<\/a:fld>).)*?<a:t>)[^<\d]+(?=<\/a:t>)/gs;

/** Mends what programs write into presentations and readers stumble over. */
export async function fixPptxData(bytes: ArrayBuffer | Uint8Array): Promise<Uint8Array<ArrayBuffer>> {
  const zip = await JSZip.loadAsync(bytes);
  const contentTypes = await zip.file(CONTENT_TYPES)?.async('text');
  const media = new MediaCopies(zip);
  // One after another on purpose: two at once could both find a shared picture not yet copied and
  // copy it twice, or take the same number for two pictures.
  for (const path of Object.keys(zip.files).filter(path => path.endsWith('.rels'))) await media.takeFrom(path);
  await addBackgroundImageFallbacks(zip, media.copiedIds);
  if (contentTypes !== undefined) {
    zip.file(CONTENT_TYPES, ensureContentTypeDefaults(withoutMissingParts(contentTypes, zip), media.extensions));
  }
  await mendTexts(zip);
  return zip.generateAsync({ type: 'uint8array', compression: 'DEFLATE' }) as Promise<Uint8Array<ArrayBuffer>>;
}

const withoutMissingParts = (contentTypes: string, zip: JSZip) =>
  contentTypes.replace(/<Override\b[^>]*\/>/g, tag => {
    // Part names start with a slash and archive entries do not, so "/ppt/slides/slide9.xml" is
    // looked up as "ppt/slides/slide9.xml". Without such an entry the tag is dropped; a tag
    // without a name stays.
    const part = /\bPartName="([^"]*)"/.exec(tag)?.[1];
    return part === undefined || zip.file(part.replace(/^\//, '')) ? tag : '';
  });

async function mendTexts(zip: JSZip): Promise<void> {
  const slides = await slidesInOrder(zip);
  for (const { name } of zip.file(/^ppt\/slide(?:s|Layouts|Masters)\/[^/]+\.xml$/)) {
    const text = await zip.file(name)!.async('text');
    const mended = text
      .replace(/(<a:tr\b[^>]*\bh=")0"/g, `$1${DEFAULT_ROW_HEIGHT}"`)
      // Some programs leave a word such as "<number>" where the number of the slide belongs.
      .replace(FIELD_WITHOUT_NUMBER, (field, tag, start) => {
        // Layouts and masters are searched too, but they serve many slides and have no number of
        // their own, so their fields stay as they are.
        const isNumber = tag.includes('type="slidenum"') && slides.includes(name);
        return isNumber ? `${tag}${start}${slides.indexOf(name) + 1}` : field;
      })
      .replace(
        /<a:buFont\b[^>]*\btypeface="([^"]*)"[^>]*\/>(<a:buChar\b[^>]*\bchar=")([^"&]+)"/g,
        (whole, font, start, char) => {
          // When another character comes back, the font tag is left out of the result, so the new
          // bullet is no longer tied to that font.
          const bullet = toUnicodeBullet(font, char);
          return bullet === char ? whole : `${start}${bullet}"`;
        },
      );
    if (mended !== text) zip.file(name, mended);
  }
}

/**
 * The list in the presentation decides the order, not the digits in file names. An id without a
 * target becomes an empty string and keeps its place, so later slides are still counted correctly.
 * If a part is absent or is no XML, the list is empty and no number is filled in.
 */
async function slidesInOrder(zip: JSZip): Promise<string[]> {
  const relsPath = 'ppt/_rels/presentation.xml.rels';
  const [presentation, relationships] = await Promise.all(
    ['ppt/presentation.xml', relsPath].map(async path => parseXml((await zip.file(path)?.async('text')) ?? '')),
  );
  const targets = new Map(
    [...(relationships?.getElementsByTagName('Relationship') ?? [])].map(relationship => [
      relationship.getAttribute('Id'),
      resolveRelationshipTarget(relsPath, relationship.getAttribute('Target') ?? ''),
    ]),
  );
  return [...(presentation?.getElementsByTagName('p:sldId') ?? [])].map(
    slide => targets.get(slide.getAttribute('r:id')) ?? '',
  );
}

/** Pictures get names by which every reader finds them. The old ones stay where they are. */
class MediaCopies {
  /**
   * Endings of copies only; a picture that keeps its name adds nothing here.
   */
  readonly extensions = new Set<string>();
  /** Relationships that lead to a copy, by the file that holds them. */
  readonly copiedIds = new Map<string, Set<string>>();
  private readonly zip: JSZip;
  /**
   * From the old path to the new one, so a picture used by several slides is copied once. Its size
   * also numbers the next copy.
   */
  private readonly copies = new Map<string, string>();

  constructor(zip: JSZip) {
    this.zip = zip;
  }

  async takeFrom(relsPath: string): Promise<void> {
    const relationships = parseXml(await this.zip.file(relsPath)!.async('text'));
    if (!relationships) return;
    let hasChanged = false;
    for (const relationship of relationships.getElementsByTagName('Relationship')) {
      const target = relationship.getAttribute('Target');
      const isImage = PPTX_IMAGE_RELATIONSHIP_TYPE.test(relationship.getAttribute('Type') ?? '');
      if (!target || !isImage || relationship.getAttribute('TargetMode') === 'External') continue;
      const medium = this.find(resolveRelationshipTarget(relsPath, target));
      // Compared in lower case, so that "ppt/Media/other.jpeg" is taken as well. A target without
      // an entry is skipped here too.
      if (!medium?.toLowerCase().startsWith(PPTX_MEDIA_DIR)) continue;

      // The copies' own names begin this way too, so a second run over a mended file copies
      // nothing again.
      const isKnownName = medium.startsWith(`${PPTX_MEDIA_DIR}image`);
      if (!isKnownName) this.noteId(relsPath, relationship.getAttribute('Id') ?? '');
      const path = isKnownName ? medium : await this.copy(medium);
      const relative = getRelativeZipPath(getRelationshipSourceDir(relsPath), path);
      // A picture that was not copied can still change: "/ppt/media/image3.png" seen from a slide
      // becomes "../media/image3.png".
      if (relative === target) continue;
      relationship.setAttribute('Target', relative);
      hasChanged = true;
    }
    if (hasChanged) this.zip.file(relsPath, serializeXml(relationships));
  }

  /** Some programs write one name in two ways. */
  private find(path: string): string | undefined {
    // The exact name goes first, so it wins where two entries differ only in case.
    if (this.zip.file(path)) return path;
    return Object.keys(this.zip.files).find(name => name.toLowerCase() === path.toLowerCase());
  }

  private noteId(relsPath: string, id: string): void {
    this.copiedIds.set(relsPath, (this.copiedIds.get(relsPath) ?? new Set()).add(id));
  }

  private async copy(medium: string): Promise<string> {
    const known = this.copies.get(medium);
    if (known) return known;
    const bytes = await this.zip.file(medium)!.async('uint8array');
    const extension = detectImageExtension(bytes, getExtension(medium));
    const path = createPptxPreviewMediaPath(this.zip, this.copies.size + 1, extension);
    this.extensions.add(extension);
    this.copies.set(medium, path);
    this.zip.file(path, bytes);
    return path;
  }
}
