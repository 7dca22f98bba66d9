/*
 * Shows the web pages in the "slides" folder beside a presentation, each in its own sandboxed
 * frame. If there are none, or the artifact has no path, it hands the bytes on to
 * PptxTextFallback.
 */
import type { Artifact } from '@window/services/artifacts';
import { useCallback } from 'react';
import { normalizeLocalFilePath } from '../../frame/filePaths';
import { PreviewWait } from '../../frame/PreviewWait';
import { readFile } from '../../frame/readFile';
import { useLoaded } from '../../frame/useLoaded';
import { PptxTextFallback } from './PptxTextFallback';
import { SlideCount } from './SlideCount';

/**
 * Each page becomes a live frame, so this bounds the reads as well as the frames.
 */
const MOST_PAGES = 20;

/** Agents often make a presentation from web pages, and leave these beside it. */
export function PptxHtmlFallback({ artifact, data }: { artifact: Artifact; data: ArrayBuffer }) {
  const { filePath } = artifact;
  const load = useCallback(async () => (filePath ? readSlidePages(normalizeLocalFilePath(filePath)) : []), [filePath]);
  const { data: pages } = useLoaded(load);
  if (!pages) return <PreviewWait />;
  if (pages.length === 0) return <PptxTextFallback artifact={artifact} data={data} />;
  return (
    <div className="flex h-full flex-col">
      <SlideCount count={pages.length} />
      <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-auto p-4">
        {pages.map((page, index) => (
          <iframe
            // biome-ignore lint/suspicious/noArrayIndexKey: a slide is its place
            key={index}
            srcDoc={page}
            title={`Slide ${index + 1}`}
            sandbox="allow-scripts"
            className="aspect-video w-full shrink-0 rounded-lg border bg-white"
          />
        ))}
      </div>
    </div>
  );
}

/** Up to the first one that is missing. */
async function readSlidePages(path: string): Promise<string[]> {
  // For "/a/deck.pptx" this is "/a", and the first page is "/a/slides/slide1.html". A path without
  // a slash gives an empty folder.
  const folder = path.slice(0, Math.max(0, path.lastIndexOf('/')));
  const pages: string[] = [];
  while (pages.length < MOST_PAGES) {
    // The count of pages so far gives the next number. A failed read ends the search, so with 1, 2
    // and 4 present only 1 and 2 are shown.
    const bytes = await readFile(`${folder}/slides/slide${pages.length + 1}.html`).catch(() => undefined);
    if (!bytes) break;
    pages.push(new TextDecoder().decode(bytes));
  }
  return pages;
}
