// @vitest-environment happy-dom
import { typeInto } from '@support/typeInto';
import type { Artifact, ArtifactTypeValue } from '@window/services/artifacts';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { FileDirectoryView } from './FileDirectoryView';

// React wants this flag set before act is used, else it warns that the environment doesn't support
// it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

/**
 * The id joins message and file name, so the same file from two messages has two ids but one path,
 * as the check for duplicates needs.
 */
const made = (type: ArtifactTypeValue, fileName: string, messageId = 'm'): Artifact => ({
  ...{ id: `${messageId}-${fileName}`, messageId, sessionId: 's', type, fileName, title: fileName },
  ...{ filePath: `/w/${fileName}`, content: '', createdAt: 0 },
});

test('files are listed once, by kind and name, and found by a part of their name', async () => {
  localStorage.setItem('crubel-language', 'en');
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  const onSelect = vi.fn();
  const show = (artifacts: Artifact[]) =>
    act(async () => root.render(<FileDirectoryView artifacts={artifacts} selectedId={null} onSelect={onSelect} />));
  await show([]);
  expect(place.querySelector('input')).toBeNull();

  await show([made('code', 'b.ts'), made('markdown', 'Z.md'), made('document', 'a.pdf'), made('markdown', 'c.md')]);
  const rows = () => [...place.querySelectorAll<HTMLElement>('[data-file-row]')];
  // A row's text runs name, folder, kind, as in 'a.pdf/wdocument'. What stands before '/w' is the
  // name.
  const names = () => rows().map(row => row.textContent?.split('/w')[0]);
  // Documents come before Markdown and code, whatever the order given. That c.md precedes Z.md
  // shows that case doesn't count.
  expect(names()).toEqual(['a.pdf', 'c.md', 'Z.md', 'b.ts']);
  expect([...place.querySelectorAll('h3')].map(({ textContent }) => textContent)).toEqual([
    ...['Documents', 'Markdown', 'Code'],
  ]);
  await show([made('markdown', 'c.md'), made('markdown', 'c.md', 'n'), made('markdown', 'Z.md')]);
  expect(names()).toEqual(['c.md', 'Z.md']);

  const search = place.querySelector('input')!;
  const type = (text: string) => typeInto(search, text);
  // The spaces are trimmed and the case is dropped, so this looks for 'z.m' within 'z.md'.
  await type(' z.M ');
  expect(names()).toEqual(['Z.md']);
  search.focus();
  // The listener is on the element around the field, so the event has to bubble.
  search.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true }));
  expect(document.activeElement).toBe(rows()[0]);
  rows()[0]!.click();
  expect(onSelect).toHaveBeenCalledWith(expect.objectContaining({ fileName: 'Z.md' }));
  await type('nothing');
  expect(place.textContent).toContain('No file has such a name.');
  await act(async () => root.unmount());
});
