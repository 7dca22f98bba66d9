/*
 * Checks the search for local services from single patterns up to whole conversations. Most cases
 * are table rows whose results are flattened into one string, so a row shows values and their
 * order together. The last table runs messages through the entire path, with a session directory
 * of /w.
 */
import type { CoworkMessage, CoworkMessageMetadata } from '@shared/cowork/records';
import { expect, test } from 'vitest';
import { parseLocalServiceArtifactsFromMessages } from '.';
import { collectProjectDirectoryCandidatesFromText } from './projectDirectories';
import { isLocalServiceUrl, parseLocalServiceUrlsFromText } from './serviceUrls';
import { collectExplicitPortBindings, collectPortsFromText } from './toolEvidence';

// The whole 127 block counts as this machine, an address in the local network does not. A host
// that only begins with localhost is refused too.
test.each([
  ['http://192.168.0.2:80', false],
  ['http://127.0.0.2:8080', true],
  ['https://[::1]:8443/', true],
  ['ftp://localhost', false],
  ['http://localhost.evil.example', false],
])('%s is a service of this machine: %s', (url, expected) => expect(isLocalServiceUrl(url)).toBe(expected));

// Expected is the title, then the address. In the first row both spellings are one service, and
// the link wins with its title and its closing slash. Link text that is itself an address is no
// title, so the host stands in.
test.each([
  ['[Preview](http://localhost:5173/) or http://localhost:5173', 'Preview http://localhost:5173/'],
  ['[http://localhost:3000](http://localhost:3000)', 'localhost:3000 http://localhost:3000'],
  ['请打开http://localhost:8080/admin/查看。', 'admin http://localhost:8080/admin/'],
  ['Serving (http://0.0.0.0:8000/) ...', '0.0.0.0:8000 http://0.0.0.0:8000/'],
  ['see https://example.com', ''],
])('%j names %j', (text, expected) => {
  const found = parseLocalServiceUrlsFromText(text, 'm', 's');
  expect(found.map(({ title, url }) => `${title} ${url}`).join()).toBe(expected);
});

// The number is the confidence. In the row with cd and a label, both mean /code/app, and the
// label's 85 beats 80. In the row with two files, /code/site is also the common parent, which
// lifts it from 82 to 84.
test.each([
  ['Project directory: ./app', '/code', '/code/app 85'],
  ['项目目录：`/code/my app`。', '/code', '/code/my app 85'],
  ['project directory: ../shared', 'C:\\code\\app', 'C:/code/shared 85'],
  ['cd app && ./start.sh; project directory: app', '/code', '/code/app 85'],
  ['cd "$HOME/app"', '/code', '$HOME/app 80'],
  ['[a](file:///code/site/index.html) [b](file:///code/site/css/app.css)', '/x', '/code/site 84,/code/site/css 82'],
  ['[a](file:///code/site/)', '', '/code/site 82'],
  ['[`dist`](file:///C:/b) and [x](file:///D:/b)', '', 'C:/b 82,D:/b 82'],
])('%j in %j is about %j', (text, base, expected) => {
  const found = collectProjectDirectoryCandidatesFromText(text, base);
  expect(found.map(({ directory, confidence }) => `${directory} ${confidence}`).join()).toBe(expected);
});

test('ports are told from times, and bindings from mentions', () => {
  // 12:30 is no port because a digit stands before the colon, and 70000 is out of range. The 7 has
  // a single digit and is found only as part of a full address.
  const text = 'at 12:30 x:3000 --port=5173 -p 4000 -p=4001 --PORT 9 PORT = 8080 http://127.0.0.1:7/ --port 70000';
  // Sorting without a comparator goes by text, which puts 7 between 5173 and 8080.
  expect([...collectPortsFromText(text)].sort()).toEqual([3000, 4000, 5173, 7, 8080]);
  expect([...collectExplicitPortBindings(text)].sort()).toEqual([4000, 4001, 5173, 8080, 9]);
});

const say = (type: CoworkMessage['type'], content: string, metadata: CoworkMessageMetadata = {}) =>
  ({ id: `${type}-${content.slice(0, 4)}`, type, content, timestamp: 7, metadata }) as CoworkMessage;
const exec = (toolInput: Record<string, unknown>, toolUseId?: string) =>
  say('tool_use', '', { toolName: 'exec', toolInput, toolUseId });
/**
 * The row's input is spread last, so it can replace the action.
 */
const browse = (toolInput: Record<string, unknown>) =>
  say('tool_use', 'open', { toolName: 'browser', toolInput: { action: 'open', ...toolInput } });

// Expected is the address, then its directories in order of rank. In the second row /w/web leads
// because its call bound port 5173; "cd later" is missing since it comes after the answer.
test.each<[string, CoworkMessage[], string]>([
  ['a mere address', [say('assistant', 'http://localhost:3000')], 'http://localhost:3000'],
  [
    'the call that started it',
    [
      exec({ command: 'cd web && npm run dev -- --port 5173' }),
      exec({ command: 'ls', cwd: '/w/other' }),
      say('assistant', 'Project directory: /w/told. Open http://127.0.0.1:5173'),
      exec({ command: 'cd later' }),
    ],
    'http://127.0.0.1:5173 /w/web,/w/told,/w/other',
  ],
  [
    'the directory that was printed in colour',
    [
      exec({ command: 'pwd' }, '1'),
      say('tool_result', '\u001b[32m/w/site\u001b[0m\n', { toolUseId: '1' }),
      browse({ url: 'http://localhost:80' }),
    ],
    'http://localhost:80 /w/site',
  ],
  [
    'no result of another call',
    [exec({ command: 'pwd' }), say('tool_result', '/w/site', { toolUseId: '1' }), say('assistant', 'http://localhost')],
    'http://localhost',
  ],
  ['nothing that was only clicked', [browse({ action: 'click', url: 'http://localhost:1' })], ''],
  [
    'one service per port and turn',
    [
      say('assistant', 'http://localhost:1 http://127.0.0.1:1'),
      say('user', 'again'),
      say('assistant', 'http://localhost:1'),
    ],
    'http://127.0.0.1:1; http://localhost:1',
  ],
])('services and their projects, by %s', (_name, messages, expected) => {
  const found = parseLocalServiceArtifactsFromMessages(messages, 's', { workingDirectory: '/w' });
  // A service without candidates shows its address alone.
  const describe = ({ url, localService }: (typeof found)[number]) =>
    [url, localService!.projectCandidates?.map(({ directory }) => directory).join()].filter(Boolean).join(' ');
  expect(found.map(describe).join('; ')).toBe(expected);
});
