/*
 * Checks the making of localfile addresses from paths and file addresses, and the way back to the
 * path.
 */
import { expect, test } from 'vitest';
import { pathOfLocalFileSrc, pathToLocalFileSrc, toLocalFileSrc } from './localFileSrc';

test.each([
  ['/tmp/a b.png', 'localfile:///tmp/a%20b.png'],
  [' file:///tmp/a%20b.png?raw=1#top ', 'localfile:///tmp/a%20b.png'],
  ['LOCALFILE:///C:/图/x.png', 'localfile:///C:/%E5%9B%BE/x.png'],
  ['C:\\Users\\me\\x.png', 'localfile:///C:/Users/me/x.png'],
  ['out/100%.png', 'localfile:///out/100%25.png'],
])('%s is shown from %s', (source, address) => {
  expect(toLocalFileSrc(source)).toBe(address);
});

// Here "%20" is part of the file's name, so its percent sign is encoded again. The added "?v=1" is
// dropped on the way back, while the name's own question mark survives as "%3F".
test('a path of the disk keeps the characters that mean something in an address', () => {
  expect(pathToLocalFileSrc('/tmp/#1 100%20?.png')).toBe('localfile:///tmp/%231%20100%2520%3F.png');
  for (const path of ['/tmp/#1 100%20?.png', 'C:/图/x.png']) {
    expect(pathOfLocalFileSrc(`${pathToLocalFileSrc(path)}?v=1`)).toBe(path);
  }
});
