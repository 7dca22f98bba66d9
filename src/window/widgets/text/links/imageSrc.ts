/*
 * Turns the source of an image into an address the page can load. The resolver's path goes before
 * the guess from the source's form.
 */
import { pathToLocalFileSrc, toLocalFileSrc } from '@window/services/localFileSrc';
import { isRemoteOrInlineImageSrc } from './addresses';
import type { LocalPathResolver } from './localPaths';

/** The address under which the page can load an image of a text. */
export function resolveMarkdownImageSrc(
  source: unknown,
  alt: unknown,
  resolveLocalFilePath?: LocalPathResolver,
): string | undefined {
  const src = typeof source === 'string' ? source.trim() : '';
  // Blank sources and those that are no string give nothing; remote and inline ones pass as they
  // are.
  if (!src || isRemoteOrInlineImageSrc(src)) return src || undefined;
  const path = resolveLocalFilePath?.(src, typeof alt === 'string' ? alt : '');
  if (path) return pathToLocalFileSrc(path);
  return /^(?:(?:file|localfile):\/\/|\/|[a-z]:[\\/])/i.test(src) ? toLocalFileSrc(src) : src;
}
