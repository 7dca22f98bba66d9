/*
 * Runs an McpRuntime with its real HTTP server and plays both sides of it: the agent that posts
 * questions, and the user who answers through `resolveAskUser`. Questions come out in `sent`, the
 * messages that the test bridge records for the windows. A posted question stays open until it is
 * answered, times out or loses its caller, so tests wait for the message first and for the reply
 * last. Each test has a new runtime, but the bridge is shared.
 */
import { WaitingPermissions } from '@main/cowork/requests/waitingPermissions';
import { createTestBridge } from '@support/mainBridge';
import { noNotifications } from '@support/noNotifications';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { McpRuntime } from './mcpRuntime';

let runtime: McpRuntime;
const { bridge, sent, sentToBrowsers } = createTestBridge();

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  // The bridge outlives the tests, so its messages are emptied in place; the tests expect exactly
  // one message after one question.
  sent.length = 0;
  runtime = new McpRuntime({
    permissions: new WaitingPermissions(bridge, noNotifications),
    // Knows one key in its exact form; every other key counts as a conversation held elsewhere.
    resolveDesktopSessionId: key => (key === 'agent:main:known' ? 'session-1' : null),
  });
  expect(runtime.getAskUserCallbackUrl()).toBeNull();
  // Overlapping starts must share the promise in `starting`. Otherwise the second would run
  // `listen` again on the same server.
  await Promise.all([runtime.startAskUserServer(), runtime.startAskUserServer()]);
});

afterEach(() => runtime.dispose());

/**
 * A string is sent as it is, so that a test can post broken JSON. The secret is added only if no
 * headers are given.
 */
async function post(url: string, body: unknown, headers?: Record<string, string>) {
  const response = await fetch(url, {
    method: 'POST',
    headers: headers ?? { 'x-ask-user-secret': runtime.getBridgeSecret() },
    body: typeof body === 'string' ? body : JSON.stringify(body),
  });
  return { status: response.status, body: await response.json() };
}

const ask = (body: unknown, headers?: Record<string, string>) => post(runtime.getAskUserCallbackUrl()!, body, headers);
const questions = [{ question: 'Which one?', options: [{ label: 'A' }, { label: 'B' }] }];

test('a question reaches the window with its session, and the answer reaches the agent', async () => {
  // The spaces must be gone before the session is looked up, because the lookup above matches only
  // the exact key.
  const answer = ask({ questions, sessionKey: ' agent:main:known ' });
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  const [channel, { sessionId, request }] = sent[0]!;
  expect(channel).toBe('cowork:stream:permission');
  expect(sessionId).toBe('session-1');
  expect(sentToBrowsers).toEqual(sent);
  expect(request).toMatchObject({
    toolName: 'AskUserQuestion',
    toolInput: { questions, sessionKey: 'agent:main:known' },
  });
  // An answer to another request must leave this one open, and the denial that follows the
  // allowance comes too late: the first answer with the right id counts.
  runtime.resolveAskUser('some other request', { behavior: 'deny' });
  runtime.resolveAskUser(request.requestId, { behavior: 'allow', answers: { 'Which one?': 'B' } });
  runtime.resolveAskUser(request.requestId, { behavior: 'deny' });
  expect(await answer).toEqual({ status: 200, body: { behavior: 'allow', answers: { 'Which one?': 'B' } } });
});

test('the command that a question is about comes with its danger', async () => {
  // Both halves are risky, but one reason is reported: `recursive-delete`, for the `rm -rf`.
  const answer = ask({ questions, command: 'rm -rf build && git push --force' });
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  const { requestId, toolInput } = sent[0]![1].request;
  expect(toolInput).toEqual({
    questions,
    command: 'rm -rf build && git push --force',
    dangerLevel: 'destructive',
    dangerReason: 'recursive-delete',
  });
  runtime.resolveAskUser(requestId, { behavior: 'deny' });
  await answer;
});

test('a question of a conversation held elsewhere is denied without a word to the windows', async () => {
  // Can be awaited directly, because `showQuestion` denies it itself when no session is found.
  expect(await ask({ questions, sessionKey: 'agent:main:unknown' })).toEqual({
    status: 200,
    body: { behavior: 'deny' },
  });
  expect(sent).toEqual([]);
});

test('a question that nobody answers is denied and leaves the screen', async () => {
  // After 20 ms without an answer. No session key is given, so the question goes out under the
  // session-agnostic id.
  expect(await runtime.askUserInternal(questions, 20)).toEqual({ behavior: 'deny' });
  const { sessionId, request } = sent[0]![1];
  expect(sessionId).toBe('__askuser__');
  expect(sent.at(-1)).toEqual(['cowork:stream:permissionDismiss', { requestId: request.requestId }]);
});

test('a question whose agent is gone leaves the screen', async () => {
  const agent = new AbortController();
  // Calls `fetch` itself because `post` takes no signal. The rejection is turned into its name at
  // once, so it is handled before the abort happens.
  const asked = fetch(runtime.getAskUserCallbackUrl()!, {
    method: 'POST',
    headers: { 'x-ask-user-secret': runtime.getBridgeSecret() },
    body: JSON.stringify({ questions }),
    signal: agent.signal,
  }).catch(error => error.name);
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  const { requestId } = sent[0]![1].request;
  agent.abort();
  expect(await asked).toBe('AbortError');
  // The server learns of the closed connection only some time after the caller's own `fetch` has
  // failed.
  await vi.waitFor(() => expect(sent.at(-1)).toEqual(['cowork:stream:permissionDismiss', { requestId }]));
});

test('refusals reach the caller, whatever it sends', async () => {
  const url = runtime.getAskUserCallbackUrl()!;
  const get = await fetch(url, { headers: { 'x-ask-user-secret': runtime.getBridgeSecret() } });
  expect(get.status).toBe(404);
  // Empty headers are still headers, so `post` does not add the secret.
  expect((await ask({ questions }, {})).status).toBe(401);
  // The secret is checked before the path: an unknown path gives 401 with a wrong secret and 404
  // with the right one.
  expect((await post(url.replace('askuser', 'other'), {}, { 'x-ask-user-secret': 'wrong' })).status).toBe(401);
  expect((await post(url.replace('askuser', 'other'), {})).status).toBe(404);
  expect((await ask('x'.repeat(20_000_000), {})).status).toBe(401);
  expect(await ask({ questions: [] })).toEqual({ status: 400, body: { error: 'Missing or empty "questions" field' } });
  // The body still reads as a denial, so the agent gets a usable answer along with the error
  // status.
  expect(await ask('{"questions": [')).toEqual({ status: 500, body: { behavior: 'deny' } });
  expect(await ask('x'.repeat(20_000_000))).toEqual({ status: 500, body: { behavior: 'deny' } });
});

test('media requests go to the service once there is one', async () => {
  const media = (body: unknown) => post(runtime.getMediaCallbackUrl()!, body);
  const request = { tool: 'image', args: { prompt: 'a cat' }, context: { sessionKey: 'k' } };
  // The server is running already, so it is the absent handler that makes this null.
  expect(runtime.getMediaCallbackUrl()).toBeNull();
  runtime.setMediaGenerationHandler(async ({ args }) => {
    if (args?.prompt !== 'a cat') throw new Error('no such animal');
    return { content: [{ type: 'text', text: 'done' }] };
  });
  expect(await media(request)).toEqual({ status: 200, body: { content: [{ type: 'text', text: 'done' }] } });
  expect(await media({ ...request, args: {} })).toMatchObject({
    status: 500,
    body: { isError: true, content: [{ text: 'Media generation error: no such animal' }] },
  });
  // The handler would have thrown without a prompt, which gives 500. The 400 shows that a request
  // without `args` is refused before it gets there.
  expect((await media({ tool: 'image', context: {} })).status).toBe(400);
});
