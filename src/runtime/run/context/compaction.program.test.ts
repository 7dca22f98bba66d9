/*
 * Plays whole conversations against a scripted model and checks when the runtime shortens them,
 * what survives, and how a run ends if that doesn't help. Requests use up the turns in order, and
 * a request for a summary takes one too, so a plain list of turns also fixes where a compaction
 * must happen. Where that place can vary, the turns are functions that recognise the summary
 * request. Small context windows, long texts and scripted `usage` make space run out. Files are
 * written after `startRuntime`, because `runtime.folder` is known only then.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { OpenClawConfig } from '@shared/runtime/config';
import { type RaisedEvent, sessionKey, startRuntime, type TestRuntime } from '@support/runtime';
import type { ScriptedRequest, Turn } from '@support/scriptedModel';
import { afterEach, expect, test } from 'vitest';

let runtime: TestRuntime;
// `runtime` is still undefined here if the very first start fails.
afterEach(() => runtime?.stop());

const instructions = '[Kelvra Vorlo Code system instructions]\nAlways say please.';
const task = `${instructions}\n\n## Local Time Context\nnoon\n\n[Current user request]\nCount the words of all files.`;

/**
 * Matches the first words of `SUMMARY_REQUEST`, so the two must change together. Later requests
 * hold only the resulting summary, not this phrase, and don't match.
 */
const isSummary = ({ body }: ScriptedRequest) => JSON.stringify(body.messages).includes('Write the hand-over');
const isCompaction = ({ event, payload }: RaisedEvent) => event === 'agent' && payload.stream === 'compaction';

/** Says what the conversation needs, whichever request comes. */
const worker =
  (next: Turn): Turn =>
  request =>
    isSummary(request) ? 'Task: count words. Files: a.txt holds many words.' : next;

test('shortens the conversation in the middle of a run and still knows task and instructions', async () => {
  const read = worker([{ tool: 'read', input: { path: 'a.txt' } }]);
  // Queues the message while the model call is still open. `converse` takes it up before its next
  // call, so it belongs to the current run and must survive compaction like the request itself.
  const readAndSteer: Turn = async () => {
    const steer = { key: sessionKey, message: 'Leave out b.txt.', idempotencyKey: 'steer' };
    expect(await runtime.request('sessions.queueSteer', steer)).toEqual({ queued: true });
    return [{ tool: 'read', input: { path: 'a.txt' } }];
  };
  const turns = Array.from({ length: 7 }, () => read);
  // Loop detection is off because the same file is read again and again on purpose.
  runtime = await startRuntime([readAndSteer, ...turns, worker('Many words, please.')], {
    model: { contextWindow: 12_000, maxTokens: 1_000, reasoning: false },
    config: { tools: { loopDetection: { enabled: false } } },
  });
  writeFileSync(join(runtime.folder, 'a.txt'), 'word '.repeat(3_000));
  // Spare turns, since each summary uses one up and their number isn't fixed here.
  runtime.model.play(worker('Many words, please.'), worker('Many words, please.'), worker('Many words, please.'));

  expect(await runtime.run(task)).toMatchObject({ state: 'final' });
  const phases = runtime.events.filter(isCompaction).map(({ payload }: any) => payload.data);
  // Only the first pair is compared, as the run may compact more than once.
  expect(phases.slice(0, 2)).toEqual([{ phase: 'start' }, { phase: 'end', completed: true, willRetry: false }]);

  // The summary request must include the task although the task is also kept, or the summary would
  // lack the purpose of the work.
  expect(JSON.stringify(runtime.model.requests.find(isSummary)!.body)).toContain('Count the words of all files.');
  const last = runtime.model.requests.filter(request => !isSummary(request)).at(-1)!;
  const said = JSON.stringify(last.body.messages);
  // The first three come from user messages, which `askedFor` keeps word for word. The last one
  // stands only in the scripted summary, so it proves that the summary reached the model.
  for (const part of [
    'Always say please.',
    'Count the words of all files.',
    'Leave out b.txt.',
    'a.txt holds many words.',
  ]) {
    expect(said).toContain(part);
  }
  const { checkpoints } = await runtime.request('sessions.compaction.list', { key: sessionKey });
  expect(checkpoints[0]).toMatchObject({ reason: 'context', summary: expect.stringContaining('count words') });
  // Half of the window of 12,000. `keptTokens` subtracts the fixed part, the summary and the
  // user's messages from that half before it grants room to anything else.
  for (const { tokensAfter } of checkpoints) expect(tokensAfter).toBeLessThan(6_000);
  const { messages } = await runtime.request('chat.history', { sessionKey, limit: 100 });
  expect(messages.filter(({ role }) => role === 'system').at(0)?.content).toEqual([
    { type: 'text', text: 'compaction' },
  ]);
  // The history shows a marker in place of the compaction, and the summary's text stays out of it.
  expect(JSON.stringify(messages)).not.toContain('Files: a.txt');
});

test('shortens and asks once more when the provider finds the input too long', async () => {
  // The first message is about 4,005 tokens, far below the window, so it is the refusal that
  // causes the compaction. For an overflow at most half of the messages' estimated size is kept,
  // here about 2,004 tokens, which leaves that message to the summary.
  runtime = await startRuntime(['One.', { status: 400, message: 'prompt is too long' }, 'Task: greet.', 'Two.'], {
    model: { contextWindow: 20_000 },
  });
  await runtime.run(`Remember this: ${'x'.repeat(12_000)}`);
  expect(await runtime.run('Go on.')).toMatchObject({ state: 'final', message: { content: [{ text: 'Two.' }] } });
});

test('compacts on request, and keeps the instructions over an idle reset too', async () => {
  const config: OpenClawConfig = { session: { reset: { idleMinutes: 60 } } };
  runtime = await startRuntime(['Done, please.', 'Task: count.', 'Yes, please.'], {
    model: { contextWindow: 16_000 },
    config,
  });
  // There are no messages yet, hence nothing to compact, and no scripted turn is used.
  expect(await runtime.request('sessions.compact', { key: sessionKey })).toMatchObject({ compacted: false });
  await runtime.run(`${task} ${'and more '.repeat(1_500)}`);
  await runtime.request('chat.history', { sessionKey, limit: 1 });

  // Changes the stored time between crash and restart. Two hours are 120 minutes, twice the idle
  // limit of 60.
  await runtime.crashAndRestart(function twoHoursPass() {
    const store = join(runtime.stateDir, 'agents/main/sessions/sessions.json');
    const sessions = JSON.parse(readFileSync(store, 'utf8'));
    sessions[sessionKey].updatedAt -= 2 * 3_600_000;
    writeFileSync(store, JSON.stringify(sessions));
  });
  expect(await runtime.request('chat.history', { sessionKey, limit: 9 })).toEqual({ messages: [] });
  await runtime.run('Hello again.');
  const said = JSON.stringify(runtime.model.requests.at(-1)!.body.messages);
  // 'Hello again.' carries no instructions, so they must come from what the transcript remembers
  // beside its messages.
  expect(said).toContain('Always say please.');
  expect(said).not.toContain('Done, please.');
});

test('ends the run instead of shortening for ever where that frees nothing', async () => {
  const read: Turn = request => (isSummary(request) ? 'Task: read on.' : [{ tool: 'read', input: { path: 'a.txt' } }]);
  runtime = await startRuntime(
    Array.from({ length: 30 }, () => read),
    { model: { contextWindow: 8_000, reasoning: false }, config: { tools: { loopDetection: { enabled: false } } } },
  );
  writeFileSync(join(runtime.folder, 'a.txt'), 'word '.repeat(200));
  mkdirSync(join(runtime.home, 'workspace'));
  // Goes into the system prompt, which compaction can't reduce. Uncut, it is about 5,333 tokens,
  // more than half of the window of 8,000, so `keptTokens` falls below zero.
  writeFileSync(join(runtime.home, 'workspace/AGENTS.md'), 'Always be kind. '.repeat(1_000));
  expect(await runtime.run('Read on.')).toMatchObject({ state: 'error', failoverReason: 'context_overflow' });
  // Well below the 30 scripted turns, so the run ended by its own decision and not because the
  // script ran out.
  expect(runtime.model.requests.length).toBeLessThan(20);
});

test('shows the model all that it has read at once before anything is summarised', async () => {
  const reads = Array.from({ length: 30 }, (_, at) => ({ tool: 'read', input: { path: `${at}.txt` } }));
  runtime = await startRuntime([reads, 'All alike.'], { model: { contextWindow: 100_000 } });
  // Each file has 42,000 or 48,000 characters, together about 460,000 tokens for a window of
  // 100,000. The results must be cut, but each has to keep its beginning.
  for (const at of reads.keys()) writeFileSync(join(runtime.folder, `${at}.txt`), `file ${at}\n`.repeat(6_000));
  expect(await runtime.run('Compare them.')).toMatchObject({ state: 'final' });
  // The second request must already be the one with the results. A summary in between would have
  // taken the turn 'All alike.'.
  const results = runtime.model.requests[1]!.body.messages.filter(({ role }: any) => role === 'tool');
  expect(results.map(({ content }: any) => content.split('\n', 1)[0])).toEqual(reads.map((_, at) => `file ${at}`));
});

test('shortens the conversation to make room for a result, not the result', async () => {
  // `requestTokens` prefers the provider's count to its own estimate, so this fills three quarters
  // of the window whatever the real length is.
  const nearlyFull = { usage: { input: 30_000, output: 50 } };
  const read = { tool: 'read', input: { path: 'long.txt' } };
  runtime = await startRuntime([[{ text: 'Yes.' }, nearlyFull], [read, nearlyFull], 'Task: read.', 'All read.'], {
    model: { contextWindow: 40_000 },
  });
  const lines = Array.from({ length: 2_000 }, (_, at) => `line ${at}`).join('\n');
  writeFileSync(join(runtime.folder, 'long.txt'), lines);
  await runtime.run(`Remember this: ${'and more '.repeat(3_000)}`);
  await runtime.run('Read the file.');
  // Request 2 is the summary and request 3 the first to contain the result, which must arrive
  // uncut with all its 2,000 lines.
  const result = runtime.model.requests[3]!.body.messages.find(({ role }: any) => role === 'tool');
  expect(result.content).toBe(lines);
});

test('goes on with a long request by giving up what came after it', async () => {
  const read: Turn = request => {
    if (isSummary(request)) return 'Task: compare. '.repeat(400);
    // Grows with the conversation, as a real provider's count would. After a compaction it shrinks
    // again.
    const usage = { input: JSON.stringify(request.body).length / 3, output: 50 };
    return [{ tool: 'read', input: { path: 'a.txt' } }, { usage }];
  };
  const reads = Array.from({ length: 16 }, () => read);
  runtime = await startRuntime([...reads, worker('Alike.'), worker('Alike.')], {
    model: { contextWindow: 20_000, reasoning: false },
    config: { tools: { loopDetection: { enabled: false } } },
  });
  writeFileSync(join(runtime.folder, 'a.txt'), 'word '.repeat(1_200));
  // The request alone is about 7,508 tokens. Half the window is 10,000, and the fixed part and
  // summary take at least 3,333, so `keptTokens` is negative and only the request stays beside the
  // summary.
  expect(await runtime.run(`Compare it with this: ${'and more '.repeat(2_500)}`)).toMatchObject({ state: 'final' });
});

test('loses nothing while the provider gives no summary', async () => {
  const refusal = { status: 401, message: 'wrong key' };
  const full = [{ text: 'Yes.' }, { usage: { input: 15_000, output: 10 } }];
  runtime = await startRuntime(['Noted.', full, refusal, refusal, 'Task: none.', 'A cat.'], {
    model: { contextWindow: 16_000 },
  });
  await runtime.run(`My pet is a cat. ${'and more '.repeat(1_500)}`);
  await runtime.run('Do you know my pet?');
  // A manual compaction passes the error on and leaves the messages as they were.
  await expect(runtime.request('sessions.compact', { key: sessionKey })).rejects.toThrow('wrong key');
  // The full window forces a compaction, which meets the second refusal. Wrong credentials count
  // as an outage, so there is no second attempt and nothing is dropped; the run fails instead.
  expect(await runtime.run('Which one is it?')).toMatchObject({ state: 'error', failoverReason: 'auth' });
  expect(await runtime.run('Which one is it?')).toMatchObject({ state: 'final' });
  // Request 4 asks for the summary that finally succeeds, and the first message is still there to
  // be summed up.
  expect(JSON.stringify(runtime.model.requests[4]!.body.messages)).toContain('My pet is a cat.');
});

test('goes on without the oldest messages where the model cannot sum them up', async () => {
  const full = [{ text: 'Noted.' }, { usage: { input: 15_000, output: 10 } }];
  // The two empty answers are the two attempts of `summarise`. Emptiness is no outage, so
  // `compact` then drops the old messages and the run goes on.
  runtime = await startRuntime([full, '', '', 'Tell me again.'], { model: { contextWindow: 16_000 } });
  await runtime.run(`My pet is a cat. ${'and more '.repeat(1_500)}`);
  expect(await runtime.run('Which one is it?')).toMatchObject({ state: 'final' });
  const ended = runtime.events.filter(isCompaction).map(({ payload }: any) => payload.data);
  expect(ended.at(-1)).toEqual({ phase: 'end', completed: false, willRetry: false });
  expect(JSON.stringify(runtime.model.requests.at(-1)!.body.messages)).toContain('could not be summarised');
});
