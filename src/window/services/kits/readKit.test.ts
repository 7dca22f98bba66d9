/*
 * Checks that readKit passes a well-formed entry through unchanged, drops only the faulty parts of
 * another, and rejects what has no usable id.
 */
import { expect, test } from 'vitest';
import { readKit } from './readKit';

test('an entry of the store loses what has the wrong type, and nothing else', () => {
  const kit = {
    id: 'tea',
    name: { en: 'Tea', zh: '茶' },
    author: 'Kelvra',
    tryAsking: ['How long?'],
    skills: { bundle: 'https://a.example/b.zip', bundleSha256: 'a1', list: [{ id: 'green', name: 'Green tea' }] },
    connectors: [1],
  };
  expect(readKit(kit)).toEqual(kit);
  const wrong = { text: 'nonsense' };
  const faulty = {
    ...kit,
    name: 5,
    description: { en: wrong },
    version: wrong,
    tryAsking: 'no',
    skills: { list: [null] },
  };
  // toEqual ignores keys that are undefined, so the dropped name and version need no mention here.
  // The connectors pass through unchecked.
  expect(readKit(faulty)).toEqual({
    id: 'tea',
    description: { en: '', zh: '' },
    author: 'Kelvra',
    tryAsking: [],
    skills: { list: [] },
    connectors: [1],
  });
  expect([null, 'kit', { id: '' }].map(readKit)).toEqual([undefined, undefined, undefined]);
});
