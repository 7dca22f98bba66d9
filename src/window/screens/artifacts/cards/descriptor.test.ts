/*
 * Checks what a card says about different artifacts and how names, extensions and kinds of address
 * are read out of paths and urls. The artifacts carry only the fields a case needs.
 */
import type { Artifact } from '@window/services/artifacts';
import { expect, test } from 'vitest';
import { getBrowserUrlType, getFileExtension } from '../analytics';
import { getBaseName, getPreviewCardDescriptor, isHtmlFileTitle } from './descriptor';

const artifact = (fields: Partial<Artifact>) => ({ title: '', content: '', ...fields }) as Artifact;

// The expected text joins title and subtitle, with the word menu added when other programs are
// offered. The pptx of type code shows that the type outranks the extension, and the last service
// lacks a menu because it has no address.
test.each<[Partial<Artifact>, string]>([
  [{ type: 'document', fileName: 'C# plan.XLSX', filePath: '/w/a' }, 'C# plan.XLSX | Spreadsheet · XLSX | menu'],
  [{ type: 'code', fileName: 'a.pptx', filePath: '/w/a' }, 'a.pptx | Code · PPTX | menu'],
  [{ type: 'html', fileName: 'index.html', title: 'Our site', filePath: '/w/a' }, 'Our site | Web page | menu'],
  [{ type: 'html', fileName: 'index.html', title: 'site\\index.html' }, 'index.html | Web page'],
  [
    { type: 'local-service', title: 'localhost:3000', content: 'http://localhost:3000' },
    'localhost:3000 | Web page | menu',
  ],
  [{ type: 'local-service', title: 'x' }, 'x | Web page'],
])('the card of %j', (fields, expected) => {
  const { title, subtitle, supportsOpenMenu } = getPreviewCardDescriptor(artifact(fields));
  expect([title, subtitle, ...(supportsOpenMenu ? ['menu'] : [])].join(' | ')).toBe(expected);
});

test('names are read out of paths and addresses', () => {
  expect(getBaseName('file:///C:/a/b.html?x=/1#c')).toBe('b.html');
  expect(isHtmlFileTitle('Index.HTML', 'index.html')).toBe(true);
  // A dot counts only in the last name and with something after it, so the folder w.d and the name
  // ending in a dot give no extension. The query is cut off before looking, which leaves png.
  const names = ['a.tar.GZ', 'a.', '/w.d/a', 'a.png?x=b.c'];
  expect(names.map(fileName => getFileExtension(artifact({ fileName })))).toEqual(['gz', undefined, undefined, 'png']);
  const addresses = [' ', 'about:blank', 'FILE:///a', 'https://x.io/?a=localhost', 'https://x.io', 'x'];
  const types = [undefined, 'blank', 'local_file', 'localhost', 'external_url', 'other'];
  expect(addresses.map(getBrowserUrlType)).toEqual(types);
});
