import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { runProgram } from './runProgram';

const run = (script: string, options = {}) =>
  runProgram(process.execPath, ['-e', script], { timeoutMs: 10_000, ...options });

test('returns output and exit code, and hands the output on as it comes', async () => {
  const heard: string[] = [];
  const script =
    "console.log('你好'); console.error(process.env.GIVEN); process.stdin.on('end', () => process.exit(3)).resume()";
  const result = await run(script, {
    env: { ...process.env, GIVEN: 'yes' },
    onOutput: (text: string) => heard.push(text),
  });
  expect(result).toMatchObject({ code: 3, stdout: '你好\n', stderr: 'yes\n' });
  expect(heard.toSorted()).toEqual(['yes\n', '你好\n']);
});

test('ends a program that takes too long or prints too much, with its helpers', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'program-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'late');
  const helper = `setTimeout(() => require('fs').writeFileSync(${JSON.stringify(file)}, ''), 800)`;
  const script = `require('child_process').spawn(process.execPath, ['-e', ${JSON.stringify(helper)}]); setInterval(() => {}, 99)`;
  await expect(run(script, { timeoutMs: 400 })).rejects.toThrow(`Command timed out after 400ms: ${process.execPath}`);
  await new Promise(resolve => setTimeout(resolve, 900));
  expect(existsSync(file)).toBe(false);
  await expect(run("for (;;) console.log('a'.repeat(999))", { maxOutputBytes: 5_000 })).rejects.toThrow('too much');
  await expect(runProgram('no-such-program', [], { timeoutMs: 999 })).rejects.toThrow('ENOENT');
});
