/*
 * Plays whole runs against a runtime whose model answers from a script: each entry in the list
 * given to startRuntime answers one model call. The tests then compare three views of the same
 * run: the events raised, the history as clients get it, and the request bodies the model
 * received. `runtime` is shared, so each test assigns its own and the hook stops it afterwards.
 * Files are written after the start, because the folder is known only then.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type RaisedEvent, sessionKey, startRuntime, type TestRuntime } from '@support/runtime';
import type { ApiKind, Turn } from '@support/scriptedModel';
import { afterEach, expect, test } from 'vitest';

let runtime: TestRuntime;
// `runtime` is still unset if the very first start fails, hence the optional call.
afterEach(() => runtime?.stop());

/** One word or two for each event: what came, and in what state. */
function outline(events: RaisedEvent[]): string[] {
  return events.flatMap(({ event, payload }) => {
    // Ticks are dropped, so their number and place cannot upset a comparison of order.
    if (event === 'tick') return [];
    if (event === 'sessions.changed') return [`session ${payload.phase}`];
    if (event === 'chat') return [`chat ${payload.state}`];
    if (event !== 'agent') return [event];
    const { stream, data } = payload;
    if (stream === 'tool') return [`${data.name} ${data.phase}`];
    // Events without a phase show the number of their model call instead: text from the second
    // call becomes `assistant 2`.
    return ['phase' in data ? `${stream} ${data.phase}` : `${stream} ${data.call}`];
  });
}

/**
 * Drops a word that equals the one before it, as an answer may arrive in several events: a, a, b,
 * a becomes a, b, a. The first word stays, since `words[-1]` is undefined.
 */
const once = (words: string[]) => words.filter((word, at) => word !== words[at - 1]);

test('reads, edits, runs the test and answers, and says so in order', async () => {
  runtime = await startRuntime([
    [{ thinking: 'First the code.' }, { tool: 'read', input: { path: 'sum.js' } }],
    [
      { text: 'The sign is wrong.' },
      { tool: 'edit', input: { path: 'sum.js', edits: [{ oldText: 'a - b', newText: 'a + b' }] } },
      { tool: 'exec', input: { command: 'node check.js' } },
    ],
    'Fixed: it adds now.',
  ]);
  writeFileSync(join(runtime.folder, 'sum.js'), 'module.exports = (a, b) => a - b;\n');
  // Exits with 1 while the sum is 2 - 2 = 0 and with 0 once it is 4, so the exec call succeeds
  // only if the edit was made before it.
  writeFileSync(join(runtime.folder, 'check.js'), "if (require('./sum')(2, 2) !== 4) process.exit(1);\n");

  const end = await runtime.run('The test fails. Mend it.');

  expect(end).toMatchObject({ state: 'final', message: { content: [{ type: 'text', text: 'Fixed: it adds now.' }] } });
  expect(readFileSync(join(runtime.folder, 'sum.js'), 'utf8')).toBe('module.exports = (a, b) => a + b;\n');
  // `session end` comes after `chat final` in the expected order, so the list is complete only
  // once this event is heard.
  await runtime.heard(({ event, payload }) => event === 'sessions.changed' && payload.phase === 'end');
  expect(once(outline(runtime.events))).toEqual([
    'session start',
    'lifecycle start',
    'thinking 1',
    'read start',
    'read result',
    'assistant 2',
    'edit start',
    'edit result',
    'exec start',
    'exec result',
    'assistant 3',
    'chat final',
    'lifecycle end',
    'session end',
  ]);
  // Three model calls with one, two and no tool calls give three assistant messages and three
  // results; each result follows the answer that asked for it.
  const { messages } = await runtime.request('chat.history', { sessionKey, limit: 100 });
  expect(messages.map(message => message.role)).toEqual([
    'user',
    'assistant',
    'toolResult',
    'assistant',
    'toolResult',
    'toolResult',
    'assistant',
  ]);
  expect(messages.filter(message => message.role === 'toolResult' && message.isError)).toEqual([]);
});

/** What the second request must hold for each API: the thinking with its signature, both calls, both results. */
const givesBack: Record<ApiKind, (body: any) => unknown> = {
  'openai-completions': ({ messages }) => [
    messages[2].reasoning_content,
    messages[2].tool_calls[0].extra_content,
    messages[2].tool_calls.map((call: any) => call.id),
    messages.slice(3).map((message: any) => message.tool_call_id),
  ],
  'openai-responses': ({ input }) => [
    input.find((item: any) => item.type === 'reasoning').encrypted_content,
    input.filter((item: any) => item.type === 'function_call').map((item: any) => item.call_id),
    input.filter((item: any) => item.type === 'function_call_output').map((item: any) => item.call_id),
  ],
  'anthropic-messages': ({ messages }) => [
    messages[1].content.find((block: any) => block.type === 'thinking').signature,
    messages[1].content.filter((block: any) => block.type === 'tool_use').map((block: any) => block.id),
    messages[2].content.map((block: any) => block.tool_use_id),
  ],
  'google-generative-ai': ({ contents }) => [
    contents[1].parts.find((part: any) => part.functionCall).thoughtSignature,
    contents[1].parts.filter((part: any) => part.functionCall).map((part: any) => part.functionCall.name),
    contents[2].parts.map((part: any) => part.functionResponse.name),
  ],
};

// Each expected list follows the order in givesBack: signature, calls, results. The completions
// row has one entry more, because the thinking text and the call's signature sit in different
// fields. The Google row compares function names instead of ids, so both calls read the same
// there.
test.each<[ApiKind, unknown]>([
  ['openai-completions', ['Both at once.', { google: { thought_signature: 'CALLSIGNED' } }, ['a', 'b'], ['a', 'b']]],
  ['openai-responses', ['SIGNED', ['a', 'b'], ['a', 'b']]],
  ['anthropic-messages', ['SIGNED', ['a', 'b'], ['a', 'b']]],
  ['google-generative-ai', ['CALLSIGNED', ['read', 'read'], ['read', 'read']]],
])('speaks %s and gives back what it needs', async (api, expected) => {
  // Both calls belong to one answer, so the next request must carry two results. Only the first
  // call has a signature of its own.
  const look: Turn = [
    { thinking: 'Both at once.', signature: 'SIGNED' },
    { tool: 'read', input: { path: 'a.txt' }, id: 'a', signature: 'CALLSIGNED' },
    { tool: 'read', input: { path: 'b.txt' }, id: 'b' },
  ];
  runtime = await startRuntime([look, 'Alpha and beta.'], { api });
  writeFileSync(join(runtime.folder, 'a.txt'), 'alpha');
  writeFileSync(join(runtime.folder, 'b.txt'), 'beta');

  expect(await runtime.run('What do they say?')).toMatchObject({ state: 'final' });
  // Request 0 was answered with `look`; request 1 is the first that has to give the thinking and
  // the results back.
  const { body } = runtime.model.requests[1]!;
  expect(givesBack[api](body)).toEqual(expected);
  expect(JSON.stringify(body)).toContain('alpha');
  // `CALLSIGNED` contains `SIGNED`, so this one check keeps both signatures out of the history
  // that clients see.
  expect(JSON.stringify(await runtime.request('chat.history', { sessionKey, limit: 9 }))).not.toContain('SIGNED');
});

test('answers wrong tool input with an error and goes on', async () => {
  // Four failures in one answer: input that does not parse, input without `path`, an unknown tool
  // and a file that does not exist. Each must become a result the model can read, so that the
  // second scripted answer is still reached.
  runtime = await startRuntime([
    [
      { tool: 'read', input: '{"path": ' },
      { tool: 'read', input: { file: 'a' } },
      { tool: 'fly', input: {} },
      { tool: 'read', input: { path: 'missing.txt' } },
    ],
    'I gave up.',
  ]);
  expect(await runtime.run('Try.')).toMatchObject({ state: 'final' });
  const { messages } = await runtime.request('chat.history', { sessionKey, limit: 9 });
  const results = messages.filter(message => message.role === 'toolResult');
  expect(results.map(({ isError }) => isError)).toEqual([true, true, true, true]);
  // Results stand in the order of the calls, which is why the texts can be checked by index.
  const texts = results.map(({ content }) => (content[0] as { text: string }).text);
  expect(texts[0]).toContain('not a JSON object');
  expect(texts[1]).toContain("'path'");
  expect(texts[2]).toContain('The tools are: read, write');
});

test('ends a call for everybody who watches, even where its result cannot be written down', async () => {
  // Puts a directory in place of each transcript file, so that appending the result of this very
  // command fails.
  const command = 'cd ../state/agents/main/sessions && for file in *.jsonl; do rm $file && mkdir $file; done';
  const touch: Turn = { tool: 'exec', input: { command: 'touch after' } };
  runtime = await startRuntime([[{ tool: 'exec', input: { command } }, touch], 'Never said.']);
  expect(await runtime.run('Break it.')).toMatchObject({ state: 'error' });
  const calls = runtime.events.filter(({ event, payload }) => event === 'agent' && payload.stream === 'tool');
  // The start was announced, so the result must be too; otherwise a client would show the call as
  // running for ever. The second call appears in neither list nor folder, because the run ends
  // before it.
  expect(outline(calls)).toEqual(['exec start', 'exec result']);
  expect(existsSync(join(runtime.folder, 'after'))).toBe(false);
});

test('gives tool calls ids of their own where a provider numbers them afresh', async () => {
  // The same id is used in two separate answers, as from a provider that counts from zero in each.
  const list: Turn = { tool: 'glob', input: { pattern: '*' }, id: 'call_0' };
  runtime = await startRuntime([list, list, 'Done.']);
  await runtime.run('Look twice.');
  const { messages } = await runtime.request('chat.history', { sessionKey, limit: 9 });
  const ids = messages.flatMap(message => (message.role === 'toolResult' ? [message.toolCallId] : []));
  // Had both results kept `call_0`, the set would hold one entry.
  expect(new Set(ids).size).toBe(2);
});

test('refuses to change anything in a read-only run, and says so only to the model', async () => {
  runtime = await startRuntime([
    [
      { text: 'Let me look around, and then write it down.' },
      { tool: 'write', input: { path: 'list.txt', content: 'x' } },
    ],
    [
      { tool: 'write', input: { path: 'new.txt', content: 'x' } },
      { tool: 'exec', input: { command: 'ls > list.txt' } },
      { tool: 'exec', input: { command: 'ls' } },
    ],
    'Here is the plan.',
  ]);
  // The goal stays active throughout, yet the run must end with the third scripted answer.
  await runtime.request('sessions.goal', { key: sessionKey, action: 'start', text: 'Have a list' });
  expect(await runtime.run('Plan it.', { readOnly: true })).toMatchObject({ state: 'final' });
  const started = runtime.events.filter(({ event, payload }) => event === 'agent' && payload.stream === 'tool');
  // Of the four calls only the plain `ls` raises events. Both writes and the `ls` with a
  // redirection are refused before they start, so watchers hear nothing of them.
  expect(outline(started)).toEqual(['exec start', 'exec result']);
  // Request 1 follows the first refused write, so the refusal must already be in it.
  expect(JSON.stringify(runtime.model.requests[1]!.body)).toContain('may only look');
  const said = runtime.events.flatMap(({ event, payload }) =>
    event === 'agent' && payload.stream === 'assistant' && payload.data.call === 1 ? [payload.data.text] : [],
  );
  // The last assistant event of call 1 holds the whole sentence and nothing about the refusal.
  expect(said.at(-1)).toBe('Let me look around, and then write it down.');
  // Throws if the run had made the folder itself read-only, so the missing `new.txt` below is due
  // to the refused call and not to file permissions.
  mkdirSync(join(runtime.folder, 'still-writable'));
  expect(() => readFileSync(join(runtime.folder, 'new.txt'))).toThrow();
});
