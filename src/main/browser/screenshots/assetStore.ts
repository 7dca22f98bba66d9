/*
 * Crops, shrinks and stores annotation screenshots as PNG files, and finds them again from their
 * ids alone. There is no index: the path is derived anew for each call from the hashed draft key
 * and the stripped batch, annotation and asset ids. Saving decodes the picture, cuts out the
 * target's surroundings, limits the longest edge and then writes the file. Deleting and copying
 * work on whole folders of that layout, so a change to how paths are built would orphan the files
 * already stored.
 */
import { createHash, randomUUID } from 'node:crypto';
import fs from 'node:fs/promises';
import path from 'node:path';
import type {
  BrowserAnnotationAssetIdentity,
  BrowserAnnotationAssetSaveInput,
  BrowserAnnotationBatchIdentity,
} from '@shared/artifacts/bridge';
import { BrowserAnnotationLimit, type BrowserAnnotationScreenshotAsset } from '@shared/cowork/browserAnnotations';
import type { Sharp } from 'sharp';
import { calculateBrowserAnnotationCrop } from './crop';

const MAX_SEGMENT_LENGTH = 96;

/** Keeps the screenshots of the user's annotations as files, those of each session in a folder of its own. */
export class BrowserAnnotationAssetStore {
  private readonly root: string;

  constructor(root: string) {
    // Made absolute because inside() compares resolved paths with it as a prefix.
    this.root = path.resolve(root);
  }

  /** Stores the surroundings of the target, or the whole picture if there is none. */
  async save(input: BrowserAnnotationAssetSaveInput): Promise<BrowserAnnotationScreenshotAsset> {
    const { draftKey, batchId, annotationId, targetRect, markerViewportPoint, compact = false } = input;
    const { picture, ...size } = await decode(input.imageDataUrl);
    const viewport = { width: input.viewportWidth, height: input.viewportHeight };
    // Undefined without a target, and also for a target that has no size or lies outside the
    // viewport. The whole picture is kept then.
    const crop = calculateBrowserAnnotationCrop(size, viewport, targetRect, compact);
    // Must come before the resize, since the crop is measured in pixels of the original picture.
    // sharp changes the instance itself, so the result needs no assignment.
    if (crop) picture.extract({ left: crop.x, top: crop.y, width: crop.width, height: crop.height });
    const limit = longestEdge(compact, !!crop);
    const { data, info } = await picture
      .resize({ width: limit, height: limit, fit: 'inside', withoutEnlargement: true })
      .png()
      .toBuffer({ resolveWithObject: true });

    const assetId = randomUUID();
    // Bad ids throw here, before a folder is created.
    const file = this.resolvePath({ draftKey, batchId, annotationId, assetId });
    await fs.mkdir(path.dirname(file), { recursive: true });
    await fs.writeFile(file, data, { mode: 0o600 }).catch(async error => {
      await fs.rm(file, { force: true }); // a full disk leaves half a file
      throw error;
    });
    // The size comes from the encoded result, as the resize may have made it smaller than the
    // crop.
    return {
      assetId,
      mimeType: 'image/png',
      width: info.width,
      height: info.height,
      byteSize: data.length,
      isCompact: compact,
      annotationViewportRect: targetRect,
      ...(targetRect &&
        crop && {
          cropViewportRect: {
            x: Math.max(0, targetRect.x - crop.padding),
            y: Math.max(0, targetRect.y - crop.padding),
            width: crop.width,
            height: crop.height,
          },
          cropPaddingPx: crop.padding,
        }),
      markerViewportPoint,
      capturedAt: Date.now(),
    };
  }

  /**
   * Rejects with ENOENT if the file is gone.
   */
  async read(identity: BrowserAnnotationAssetIdentity): Promise<{ dataUrl: string; byteSize: number }> {
    const bytes = await fs.readFile(this.resolvePath(identity));
    return { dataUrl: `data:image/png;base64,${bytes.toString('base64')}`, byteSize: bytes.length };
  }

  async delete(identity: BrowserAnnotationAssetIdentity): Promise<void> {
    await fs.rm(this.resolvePath(identity), { force: true });
  }

  async deleteBatch({ draftKey, batchId }: BrowserAnnotationBatchIdentity): Promise<void> {
    // segment() throws for an id that strips to nothing; an empty one would make this delete the
    // whole draft.
    await fs.rm(this.inside(draftKey, segment(batchId)), { recursive: true, force: true });
  }

  /** Deletes all screenshots of a session. */
  async deleteDraft(draftKey: string): Promise<void> {
    await fs.rm(this.inside(draftKey), { recursive: true, force: true });
  }

  /** Gives a fork its own copies, so that it keeps them when the session it came from is deleted. */
  async copyDraft(from: string, to: string): Promise<void> {
    await fs.cp(this.inside(from), this.inside(to), { recursive: true }).catch(error => {
      // ENOENT means that the session has no screenshots, so there is nothing to copy.
      if (error.code !== 'ENOENT') throw error;
    });
  }

  resolvePath({ draftKey, batchId, annotationId, assetId }: BrowserAnnotationAssetIdentity): string {
    // Stripping can make two ids equal, such as 'a/b' and 'ab'. They then share a folder, and the
    // random asset id keeps their files apart.
    return this.inside(draftKey, segment(batchId), segment(annotationId), `${segment(assetId)}.png`);
  }

  private inside(draftKey: string, ...segments: string[]): string {
    // Hashing accepts a key with any characters and of any length, and keeps 'a/b' and 'ab'
    // distinct, which stripping would not.
    const draft = createHash('sha256').update(draftKey).digest('hex');
    const result = path.resolve(this.root, draft, ...segments);
    // The separator matters: without it, a sibling such as 'shots-old' would pass as being inside
    // 'shots'.
    if (!result.startsWith(this.root + path.sep)) throw new Error('Invalid browser annotation asset path.');
    return result;
  }
}

/** Removes everything that could lead out of a folder. */
function segment(id: string): string {
  // Dots go as well as slashes, so '../..' becomes empty and is refused below.
  const safe = String(id)
    .replace(/[^\w-]/g, '')
    .slice(0, MAX_SEGMENT_LENGTH);
  if (!safe) throw new Error('Invalid browser annotation asset identity.');
  return safe;
}

async function decode(dataUrl: unknown): Promise<{ picture: Sharp; width: number; height: number }> {
  const invalid = () => new Error('Invalid browser annotation image.');
  // A value that is not a data URL gives no match, and the empty list leaves base64 undefined. At
  // least one character must follow the comma.
  const [, base64] = /^data:image\/[\w.+-]+;base64,(.+)$/s.exec(String(dataUrl)) ?? [];
  if (!base64) throw invalid();
  // Loaded with the first picture instead of at startup; the import at the top is only a type.
  const { default: sharp } = await import('sharp');
  const picture = sharp(Buffer.from(base64, 'base64'));
  // Buffer.from skips invalid base64 without an error, so reading the metadata is what tells a
  // picture from other bytes.
  const { width, height } = await picture.metadata().catch(() => {
    throw invalid();
  });
  return { picture, width, height };
}

/**
 * Compact wins over the crop: a compact picture has the same limit with or without a target.
 */
function longestEdge(compact: boolean, isCropped: boolean): number {
  if (compact) return BrowserAnnotationLimit.CompactLongestEdgePx;
  return isCropped ? BrowserAnnotationLimit.TargetLongestEdgePx : BrowserAnnotationLimit.FallbackLongestEdgePx;
}
