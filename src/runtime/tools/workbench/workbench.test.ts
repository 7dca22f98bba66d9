/*
 * Tests the tools that call the workbench, with a local HTTP server in its place. Before each test
 * a new server and a tool run configured with its address are started; a test sets `answer`, calls
 * a tool and then looks at both the result and the recorded `requests`. These variables are shared
 * by the tests, which therefore have to run one after another.
 */
import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { startToolRun, type ToolRunInTest } from '@support/toolRun';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { withAbsolutePaths } from './media';

let server: Server;
let run: ToolRunInTest;
/**
 * While this is undefined, the server records a request but never replies, which stands for a user
 * who hasn't answered yet.
 */
let answer: { status: number; body: string } | undefined;
const requests: Array<{ headers: any; body: any }> = [];

beforeEach(async () => {
  requests.length = 0;
  server = createServer(async (request, response) => {
    let body = '';
    for await (const chunk of request) body += chunk;
    requests.push({ headers: request.headers, body: JSON.parse(body) });
    if (answer) response.writeHead(answer.status).end(answer.body);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const callbackUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/x`;
  // Both plug-ins share the address and the secret, so only the header's name tells the requests
  // apart.
  const entry = { enabled: true, config: { callbackUrl, secret: 'the secret' } };
  run = await startToolRun({
    config: { plugins: { entries: { 'ask-user-question': entry, 'crubel-media-generation': entry } } },
  });
});
afterEach(async () => {
  // Ends requests that were never answered, too; `close` by itself would wait for them.
  server.closeAllConnections();
  server.close();
  await run.end();
});

const questions = [{ question: 'Which?', options: [{ label: 'A' }, { label: 'B' }], multiSelect: true }];

// The last case has the same body as the one before but status 500: the body decides, not the
// status.
test.each([
  { body: { behavior: 'allow', answers: { 'Which?': 'A|||B' } }, status: 200, text: 'Which?\nA, B' },
  { body: { behavior: 'deny' }, status: 200, text: /^No answer; decide sensibly.*consent, leave undone/ },
  { body: { behavior: 'deny' }, status: 500, text: /^No answer; decide sensibly/ },
])('asks the user and hears $body', async ({ body, status, text }) => {
  answer = { status, body: JSON.stringify(body) };
  const result = await run.call('AskUserQuestion', { questions });
  if (typeof text === 'string') expect(result.text).toBe(text);
  else expect(result.text).toMatch(text);
  // Exactly one request, as a repeated one could ask the user twice.
  expect(requests).toHaveLength(1);
  expect(requests[0]!.headers['x-ask-user-secret']).toBe('the secret');
  // No `command` appears, because JSON leaves out undefined properties.
  expect(requests[0]!.body).toEqual({ questions, sessionKey: 'agent:main:test' });
});

test('takes silence for a no where a command needs consent, and shows no command behind several questions', async () => {
  answer = { status: 200, body: JSON.stringify({ behavior: 'deny' }) };
  const command = 'git push';
  expect((await run.call('AskUserQuestion', { questions, command })).text).toMatch(/no consent: leave it undone/);
  expect(requests[0]!.body).toEqual({ questions, command, sessionKey: 'agent:main:test' });
  // Doubling the list gives two questions beside a command. The call is refused before anything is
  // sent, so the count below stays at 1.
  const several = await run.call('AskUserQuestion', { questions: [...questions, ...questions], command });
  expect(several).toMatchObject({ isError: true });
  expect(requests).toHaveLength(1);
});

test('stops waiting for an answer when the run is stopped', async () => {
  answer = undefined;
  const asked = run.call('AskUserQuestion', { questions });
  // Waits until the request has arrived, so that the stop hits a call that is really waiting and
  // not one that has yet to begin.
  await expect.poll(() => requests.length).toBe(1);
  run.stop.abort();
  expect((await asked).text).toBe('Stopped.');
});

test('hands media calls on and their results back', async () => {
  // An error result must keep its details as well as its text.
  const details = { status: 'failed', warnings: ['MEDIA_NOT_ENABLED'] };
  answer = { status: 200, body: JSON.stringify({ content: [{ type: 'text', text: 'no' }], isError: true, details }) };
  const result = await run.call('crubelai_image_generate', { prompt: 'a cat', images: ['cat.png'] });
  expect(result).toMatchObject({ content: [{ type: 'text', text: 'no' }], isError: true, details });
  expect(requests[0]!.headers['x-crubel-media-secret']).toBe('the secret');
  expect(requests[0]!.body).toEqual({
    tool: 'crubelai_image_generate',
    args: { prompt: 'a cat', images: [`${run.cwd}/cat.png`] },
    context: { sessionKey: 'agent:main:test', toolCallId: 'call' },
  });
  // The body isn't JSON, so reading it throws; the run must turn that into an error result.
  answer = { status: 502, body: '<html>' };
  expect(await run.call('crubelai_video_generate', { prompt: 'x' })).toMatchObject({ isError: true });
});

// `startToolRun` gets no plug-in entries here, so there is no callback to build the tools with.
test('is not offered without an address', async () => {
  const bare = await startToolRun();
  const names = bare.tools.map(tool => tool.name);
  expect(names.filter(name => /crubelai|AskUser/.test(name))).toEqual([]);
  await bare.end();
});

test('leaves URLs and data as they are', () => {
  // The prompt looks like a file name but isn't a file field, so it must stay. The path in
  // `firstFrame` is absolute already and resolves to itself.
  const input = {
    images: ['a.png', 'https://x/b.png', 'data:image/png;base64,AA'],
    firstFrame: '/c.png',
    prompt: 'a.png',
  };
  expect(withAbsolutePaths(input, '/project')).toEqual({
    ...input,
    images: ['/project/a.png', ...input.images.slice(1)],
  });
});
