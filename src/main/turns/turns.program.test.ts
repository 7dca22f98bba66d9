import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { startRuntime, type TestRuntime } from '@support/runtime';
import { benchWith, type TurnBench } from '@support/turns';
import { until } from '@support/until';
import { afterEach, expect, test } from 'vitest';

let runtime: TestRuntime;
let bench: TurnBench;

async function start(...turns: Parameters<TestRuntime['model']['play']>) {
  runtime = await startRuntime(turns);
  bench = benchWith(runtime);
  return bench.createSession(runtime.folder);
}

afterEach(async () => {
  bench.adapter.stopAllSessions();
  bench.adapter.disconnectGatewayClient();
  await runtime.stop();
});

test('a task becomes a file and a stored conversation', async () => {
  const session = await start(
    [
      { thinking: 'A file is wanted.' },
      { text: 'I write it.' },
      { tool: 'write', input: { path: 'hello.txt', content: 'Hello' } },
    ],
    'It is there.',
  );
  await bench.adapter.startSession(session, 'write hello.txt', { systemPrompt: 'Be kind.' });

  expect(readFileSync(join(runtime.folder, 'hello.txt'), 'utf8')).toBe('Hello');
  expect(bench.status(session)).toBe('completed');
  console.log(bench.rows(session), bench.names());
  expect(existsSync(runtime.folder)).toBe(true);
  await until(() => bench.messages(session).at(-1)?.metadata?.usage, 'the usage');
});
