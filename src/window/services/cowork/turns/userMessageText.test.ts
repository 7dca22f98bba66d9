/*
 * Checks what remains of a user's message once command prefixes, attachment markers and time lines
 * are removed, and which pictures are listed below it. Pictures may come from the stored
 * attachments or from markers inside the text, and both end up in one list without duplicates.
 */
import { expect, test } from 'vitest';
import { parseUserMessageForDisplay } from './userMessageText';

const image = (path: string) => `![${path.split('/').at(-1)}](localfile://${path})`;

test.each([
  ['/goal START write a report', 'write a report'],
  ['say /goal start x', 'say /goal start x'],
  ['a\r\n\r\n\r\nb\rc', 'a\n\nb\nc'],
  ['[图片] https://example.com/a.png', 'https://example.com/a.png'],
  ['look\n\n[附件信息]\n- 类型: image, 路径: /tmp/a.png\n- 类型: file, 路径: /tmp/b.pdf', 'look'],
  ['[media attached: /in/a.png (image/png) | /kept/a.png]\nlook <media:image>', `look\n\n${image('/kept/a.png')}`],
  ['[media attached: /in/a.pdf (application/pdf)] read', 'read'],
  ['[Mon 2026-01-05 10:00 GMT+8]\nhello', 'hello'],
  ['[inbound image: /in/a.png]', image('/in/a.png')],
  ['an array [1, 2] and [a link](https://example.com)', 'an array [1, 2] and [a link](https://example.com)'],
])('%j reads as %j', (content, shown) => {
  expect(parseUserMessageForDisplay(content)).toBe(shown);
});

test('attached pictures follow the text, each once', () => {
  // The photo has no extension and is accepted for its type, a.png has no type and is accepted for
  // its extension, and clip.png is dropped because its type says video.
  const attachments = [
    { localPath: '/tmp/photo', mimeType: ' Image/JPEG ' },
    { localPath: '/tmp/a.png' },
    { localPath: '/tmp/paper.pdf' },
    { localPath: '/tmp/clip.png', mimeType: 'video/mp4' },
    { localPath: undefined as never },
    null as never,
  ];
  // Both markers vanish and leave no text, so the result starts with the picture lines; a.png is
  // named a second time here but listed once.
  const text = '[图片]\n[media attached: /tmp/a.png (image/png)]';
  expect(parseUserMessageForDisplay(text, attachments)).toBe(`${image('/tmp/photo')}\n${image('/tmp/a.png')}`);
});

test('a name cannot break out of its line', () => {
  expect(parseUserMessageForDisplay('', [{ localPath: '/tmp/a](x) (1).png' }])).toBe(
    '![a(x) (1).png](localfile:///tmp/a%5D%28x%29%20%281%29.png)',
  );
});
