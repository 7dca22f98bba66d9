/*
 * Runs the whole runtime against a scripted model: the array given to `startRuntime` holds its
 * turns in order, an object for a tool call, a string for a closing answer, and a function where
 * the turn depends on the request. Each test puts its own runtime into the shared variable, sends
 * a message and then reads the tool results back from the chat history. The hook stops the runtime
 * after each test.
 */
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ToolResultMessage } from '@shared/runtime/transcript';
import { sessionKey, startRuntime, type TestRuntime } from '@support/runtime';
import { afterEach, expect, test } from 'vitest';

let runtime: TestRuntime;
afterEach(() => runtime.stop());

/**
 * The tests take the results by position, so they rely on the history keeping the order of the
 * calls.
 */
async function toolResults(): Promise<ToolResultMessage[]> {
  const { messages } = await runtime.request('chat.history', { sessionKey, limit: 100 });
  return messages.filter(message => message.role === 'toolResult');
}
const textOf = (message?: ToolResultMessage) =>
  message?.content.map(block => (block.type === 'text' ? block.text : '')).join('\n');

test('asks the user, waits for approvals and keeps its secrets to itself', async () => {
  // Plays the program that puts the question to the user, and gives the same answer to every
  // request.
  const workbench = createServer((_, response) => {
    response.end(JSON.stringify({ behavior: 'allow', answers: { 'Which port?': '8080' } }));
  });
  // Port 0 lets the system choose a free one, so the address can be read only once the server is
  // listening.
  await once(workbench.listen(0, '127.0.0.1'), 'listening');
  const callbackUrl = `http://127.0.0.1:${(workbench.address() as AddressInfo).port}/askuser`;
  const secret = '${CRUBEL_APIKEY_TEST}';
  runtime = await startRuntime(
    [
      { tool: 'AskUserQuestion', input: { questions: [{ question: 'Which port?', options: [{ label: '80' }] }] } },
      { tool: 'exec', input: { command: 'env' } },
      { tool: 'exec', input: { command: 'touch denied' } },
      'Done.',
    ],
    {
      config: {
        plugins: { entries: { 'ask-user-question': { config: { callbackUrl, secret } } } },
      },
    },
  );
  // The policy must be in place before the message is sent, because the loop below waits for an
  // approval request for each command.
  mkdirSync(join(runtime.home, '.openclaw'));
  const policy = { version: 1, agents: { main: { security: 'full', ask: 'always' } } };
  writeFileSync(join(runtime.home, '.openclaw/exec-approvals.json'), JSON.stringify(policy));

  const runId = await runtime.send('Set it up.');
  for (const [command, decision] of [
    ['env', 'allow-once'],
    ['touch denied', 'deny'],
  ] as const) {
    // Matching on the command ensures that each decision goes to the request it is meant for.
    const event = await runtime.heard(
      ({ event, payload }) => event === 'exec.approval.requested' && (payload as any).request.command === command,
    );
    await runtime.request('exec.approval.resolve', { id: (event.payload as any).id, decision });
  }
  expect(await runtime.ended(runId)).toMatchObject({ state: 'final' });
  workbench.close();

  const [answer, environment, denied] = await toolResults();
  expect(textOf(answer)).toBe('Which port?\n8080');
  // `PATH=` proves that the command ran and printed its environment. Without this, the next check
  // would also pass on empty output.
  expect(textOf(environment)).toContain('PATH=');
  expect(textOf(environment)).not.toMatch(/CRUBEL_|OPENCLAW_GATEWAY_TOKEN|sk-key/);
  expect(textOf(denied)).toContain('did not allow');
  // The message alone would not prove that the command was held back; the missing file does.
  expect(existsSync(join(runtime.folder, 'denied'))).toBe(false);
});

test('calls MCP servers and reads the skills that the user named', async () => {
  const server = join(import.meta.dirname, '../../../tests/support/mcpServer.mjs');
  const skills = mkdtempSync(join(tmpdir(), 'skills-'));
  mkdirSync(join(skills, 'maths'));
  writeFileSync(join(skills, 'maths/SKILL.md'), 'Adds numbers.');
  // A tool's name is made of the server's name in the configuration, two underscores and the
  // tool's own name.
  runtime = await startRuntime([{ tool: 'calc__add', input: { a: 40, b: 2 } }, 'It is 42.'], {
    config: {
      mcp: { servers: { calc: { command: process.execPath, args: [server] } } },
      skills: { load: { extraDirs: [skills] } },
    },
  });
  await runtime.run('What is 40 + 2?', { skillIds: ['maths'] });
  // The first request already has to name the skill and the path of its file, since the model is
  // scripted and never asks for them.
  const { messages } = runtime.model.requests[0]!.body;
  expect(messages[0].content).toContain('<id>maths</id>');
  expect(JSON.stringify(messages.slice(1))).toContain(join(skills, 'maths/SKILL.md'));
  rmSync(skills, { recursive: true });
  expect(textOf((await toolResults())[0])).toBe('42');
});

test('a request that may only look gets no tool that changes something by its own word', async () => {
  const server = join(import.meta.dirname, '../../../tests/support/mcpServer.mjs');
  runtime = await startRuntime([{ tool: 'odd__typeless', input: {} }, { tool: 'odd__changes', input: {} }, 'Done.'], {
    config: { mcp: { servers: { odd: { command: process.execPath, args: [server, 'odd'] } } } },
  });
  await runtime.run('Plan it.', { readOnly: true });
  const [reads, changes] = await toolResults();
  // A tool whose server says nothing about changes still runs in a read-only request. Only the one
  // declared as changing is refused, and the refusal is its result.
  expect(textOf(reads)).toBe('typeless 1');
  expect(textOf(changes)).toContain('Not run: the server of odd__changes says that this tool changes something');
});

test('stays responsive while a command prints without end, and keeps what it printed', async () => {
  runtime = await startRuntime([
    { tool: 'exec', input: { command: 'yes flood' } },
    request => {
      // The id exists only once the command runs, so this turn is a function that takes it from
      // the messages sent to the model.
      const id = /sessionId ([0-9a-f]+)/.exec(JSON.stringify(request.body.messages))![1]!;
      return { tool: 'process', input: { action: 'kill', sessionId: id } };
    },
    'Ended it.',
  ]);
  const runId = await runtime.send('Run it.');
  // The first update shows that the command is running and printing, so the next request is
  // answered in the middle of the flood.
  await runtime.heard(({ payload }) => (payload as any).data?.phase === 'update');
  await runtime.request('config.get', {});
  // `yes` never ends by itself. The added message makes the waiting call return, and the model
  // gets the turn in which it kills the process.
  await runtime.request('sessions.queueSteer', { key: sessionKey, message: 'Stop that.', idempotencyKey: 'steer' });
  expect(await runtime.ended(runId)).toMatchObject({ state: 'final' });

  const [flood] = await toolResults();
  expect(textOf(flood)!.length).toBeLessThan(51_000);
  // The result is cut to a readable length, while the file it names keeps the output from its very
  // beginning.
  expect(readFileSync(flood!.details!.outputPath as string, 'utf8').startsWith('flood\nflood\n')).toBe(true);
});
