/*
 * Checks which artifact opens by itself and where, on plain objects without a store or a page. Ids
 * are file names, so the expected winner can be read from the table.
 */
import type { Artifact, ArtifactTypeValue } from '@window/services/artifacts';
import { expect, test } from 'vitest';
import { getAutoPreviewOpenTarget, selectAutoPreviewArtifact } from './autoPreview';

const made = (type: ArtifactTypeValue, fileName: string): Artifact => ({
  ...{ id: fileName, messageId: 'm', sessionId: 's', type, fileName, title: fileName },
  ...{ filePath: `/w/${fileName}`, content: '', createdAt: 0 },
});

// In the second case a.md and a.docx both rank as documents, and the earlier one wins. In the
// third the web page beats document, video and image, though it comes third.
test.each<[Artifact[], string | undefined]>([
  [[made('code', 'a.ts'), made('text', 'a.txt'), made('mermaid', 'a.mmd')], undefined],
  [[made('image', 'a.png'), made('markdown', 'a.md'), made('document', 'a.docx')], 'a.md'],
  [[made('video', 'a.mp4'), made('svg', 'a.svg'), made('html', 'a.html'), made('document', 'a.pdf')], 'a.html'],
])('of %j the best one opens', (artifacts, best) => {
  expect(selectAutoPreviewArtifact(artifacts)?.id).toBe(best);
});

test('web pages with a file and services belong into a browser', () => {
  const page = made('html', 'a.html');
  // Without a path there is no file to hand to a browser, so this page gets a preview tab.
  const inline = { ...page, filePath: undefined };
  const targets = [page, inline, made('local-service', 'x'), made('image', 'a.png'), made('code', 'a.ts')];
  expect(targets.map(getAutoPreviewOpenTarget)).toEqual([
    ...['html-browser', 'preview-tab', 'local-service-browser', 'preview-tab', undefined],
  ]);
});
