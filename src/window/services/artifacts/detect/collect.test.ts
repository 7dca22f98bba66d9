/*
 * Checks which files and pictures `collectSessionArtifacts` lists for a conversation, in which
 * order and under which ids. The ids matter as they show the way a file was found: by link, path,
 * media token, tool result or tool call.
 */
import type { CoworkMessage, CoworkMessageMetadata } from '@shared/cowork/records';
import { expect, test } from 'vitest';
import { collectSessionArtifacts } from './collect';

const say = (type: CoworkMessage['type'], content: string, metadata: CoworkMessageMetadata = {}, id = 'm') =>
  ({ id, type, content, timestamp: 1, metadata }) as CoworkMessage;
/**
 * Shows the path, or the content for what has none, such as the address of a remote picture.
 */
const collect = (messages: CoworkMessage[], cwd = '/w') =>
  collectSessionArtifacts(messages, 's', cwd).map(({ id, filePath, content }) => `${id} ${filePath ?? content}`);
const call = (toolName: string, toolInput = {}, toolUseId?: string, id = 'c') =>
  say('tool_use', '', { toolName, toolInput, toolUseId }, id);

// A row holds its name, the messages and the expected list. Numbers in the ids may have gaps:
// `/w/report.docx` takes path number 0 before it is dropped as a repeat of the link, so `/w/b.csv`
// keeps number 1. In the row on failed writes, `c2` has no `toolUseId`, so the error right after
// it counts as its result, while `c1` has an id that no result answers and stays listed.
test.each<[string, CoworkMessage[], string[]]>([
  [
    'a link once, though the path is named again',
    [say('assistant', 'See [the report](./report.docx), in /w/report.docx, and /w/b.csv')],
    ['artifact-link-m-0 /w/report.docx', 'artifact-path-m-1 /w/b.csv'],
  ],
  [
    'a link out of the folder, but no mere path',
    [say('assistant', '[a](/elsewhere/a.md) and /elsewhere/b.md')],
    ['artifact-link-m-0 /elsewhere/a.md'],
  ],
  ['no hidden or vendored files', [say('assistant', '[a](/w/.git/a.md) /w/node_modules/x/b.md')], []],
  ['nothing of a thought', [say('assistant', '[a](/w/a.md)', { isThinking: true })], []],
  [
    'folders with any name',
    [
      call('write', { path: '/w/Report #1/a.md' }),
      say('assistant', '[b](</w/Garden (2)/b.md>), `/w/What now (3)/c.pdf`'),
    ],
    [
      'artifact-link-m-0 /w/Garden (2)/b.md',
      'artifact-path-m-0 /w/What now (3)/c.pdf',
      'artifact-tool-c /w/Report #1/a.md',
    ],
  ],
  [
    'what a tool hands over, wherever it lies',
    [call('exec', {}, '1'), say('tool_result', 'MEDIA:/tmp/.cache/a.png and /w/b.md', { toolUseId: '1' })],
    ['artifact-media-m-0 /tmp/.cache/a.png'],
  ],
  [
    'where a tool says that it has made a file',
    [call('mcp__office__create_document', {}, '1'), say('tool_result', 'Saved to /w/b.docx', { toolUseId: '1' })],
    ['artifact-toolresult-m-0 /w/b.docx'],
  ],
  [
    'the listed media of a result and nothing of its text',
    [
      say('tool_result', 'MEDIA:/w/b.png https://x.io/c.png', {
        toolResultDetails: { assets: [{ type: 'image', filePath: '/w/a.png' }] },
      }),
    ],
    ['artifact-media-m-0 /w/a.png'],
  ],
  [
    'written files, unless that failed',
    [
      call('write', { path: 'a.md' }, '1', 'c1'),
      call('write', { path: 'b.md' }, undefined, 'c2'),
      say('tool_result', '', { isError: true }),
      call('write', { path: 'c.md' }, undefined, 'c3'),
    ],
    ['artifact-tool-c1 /w/a.md', 'artifact-tool-c3 /w/c.md'],
  ],
  ['remote pictures', [say('system', '![x](https://x.io/a.png)')], ['artifact-remote-system-m-0 https://x.io/a.png']],
])('a conversation lists %s', (_name, messages, listed) => {
  expect(collect(messages)).toEqual(listed);
});

// Repeats are dropped within one message, not across messages. The part of the path up to the
// working directory isn't checked for hidden names: of `/home/.notes/a.d/a.md` only `a.d/a.md` is,
// and a dot inside a name doesn't hide it.
test('a file in two messages is found in both, and work in a hidden folder is work too', () => {
  const messages = [say('assistant', '[a](a.d/a.md)', {}, '1'), say('assistant', '[a](a.d/a.md)', {}, '2')];
  expect(collect(messages, '/home/.notes/')).toEqual([
    'artifact-link-1-0 /home/.notes/a.d/a.md',
    'artifact-link-2-0 /home/.notes/a.d/a.md',
  ]);
});
