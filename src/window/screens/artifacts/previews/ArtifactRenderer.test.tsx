// @vitest-environment happy-dom
import { prepareRoot } from '@support/testRoot';
import { installTestBridge } from '@support/windowBridge';
import type { Artifact } from '@window/services/artifacts/artifact';
import { i18nService } from '@window/services/i18n';
import { beforeEach, expect, test, vi } from 'vitest';
import { ArtifactRenderer } from './ArtifactRenderer';

const place = prepareRoot();
/**
 * Text by path, as the bridge below reads it. A path without an entry makes the read fail with
 * ENOENT.
 */
const files = new Map<string, string>();
beforeEach(() => {
  files.clear();
  i18nService.setLanguage('en', { persist: false });
  installTestBridge({
    'dialog:readTextFile': path => {
      const content = files.get(path);
      if (content === undefined) return { success: false, error: `ENOENT: no such file or directory, stat '${path}'` };
      // The sizes are the same for each file, and only a text that begins with "long" counts as
      // cut off. The 2,100,000 bytes read are what the notice gives as 2.1 MB.
      return { success: true, content, size: 9e6, readBytes: 2_100_000, truncated: content.startsWith('long') };
    },
  });
});

const report: Artifact = {
  id: 'a',
  messageId: 'm',
  sessionId: 's',
  title: 'report',
  createdAt: 0,
  content: '',
  type: 'markdown',
  fileName: 'report.md',
  filePath: '/w/report.md',
};
const show = (fields: Partial<Artifact> = {}) => place.draw(<ArtifactRenderer artifact={{ ...report, ...fields }} />);
// Long, because the first preview loads its module.
const shown = (text: string) => vi.waitFor(() => expect(place.container.textContent).toContain(text));

test('a preview follows its file, and keeps the last picture while there is none', async () => {
  files.set('/w/report.md', 'long 41');
  await show();
  await shown('long 41');
  await shown('Shown are its first 2.1 MB');

  files.delete('/w/report.md');
  // The path is unchanged, so the renderer's key stays "/w/report.md:false" and the mounted
  // preview survives with what it holds. The raised contentVersion is what asks for another read.
  await show({ contentVersion: 1 });
  await shown('cannot be read at the moment');
  await shown('long 41');

  files.set('/w/report.md', 'now 42');
  await show({ contentVersion: 2 });
  await shown('now 42');
  expect(place.container.querySelector('[role="status"]')).toBeNull();
});

test('a file that is not there says so, and leads to its own program', async () => {
  // Nothing was drawn before this failure, so there is no earlier picture to keep.
  await show({ filePath: '/w/gone.md' });
  await shown('no longer there');
  expect(place.container.querySelector('button')?.textContent).toBe('Open in its own program');
});

test('text that came without a file needs none', async () => {
  // The undefined path overrides the one in the report, and the renderer's key falls back to the
  // id.
  await show({ filePath: undefined, content: 'inline' });
  await shown('inline');
});
