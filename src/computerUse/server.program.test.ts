/*
 * Builds the server, runs it as a separate process and talks to it through a real MCP client. A
 * stand-alone folder holds the built server, a fake desktop module, the log and the file of typed
 * text. The real `McpRuntime` receives the consent questions, and the test answers them through
 * `answer`. What reached the desktop is then read from the typed file, and what was asked from
 * `asked`.
 */
import { execFileSync } from 'node:child_process';
import { cpSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { McpRuntime } from '@main/mcp';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';
import { ComputerUseVariable } from '@shared/computerUse/server';
import { expect, onTestFinished, test, vi } from 'vitest';

/** A desktop with one application, which writes down what is typed. */
const clientModule = (typed: string) => `
import { appendFileSync } from 'node:fs';
export const connect = async () => ({
  apps: async () => [{ id: 'notepad', name: 'Notepad', windows: [{ id: '7', title: 'Untitled' }] }],
  type: async (window, { text }) => appendFileSync(${JSON.stringify(typed)}, text),
  screenshot: async () => ({ jpeg: new Uint8Array(3), scale: 2 }),
  close() {},
});
`;

test('types only after the user has said yes, and asks once for each application and task', async () => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  // The test runs the bundle and not the sources, so it has to be built first.
  execFileSync(process.execPath, ['scripts/build.mjs', 'computerUse']);
  const folder = mkdtempSync(join(tmpdir(), 'desktop-'));
  const typed = join(folder, 'typed');
  writeFileSync(join(folder, 'client.mjs'), clientModule(typed));
  cpSync('dist/computerUse.mjs', join(folder, 'server.mjs'));

  const asked: string[] = [];
  // Has to match the English label in consent.ts, because the environment below sets no language.
  let answer = 'Do not allow';
  const workbench: McpRuntime = new McpRuntime({
    permissions: {
      ask(sessionId, { requestId, toolInput }) {
        const [{ question }] = toolInput.questions as [{ question: string }];
        asked.push(`${sessionId}: ${question}`);
        // The behavior is "allow" even for a no, so the server has to look at the chosen label.
        workbench.resolveAskUser(requestId, { behavior: 'allow', answers: { [question]: answer } });
      },
      dismiss() {},
    },
    // Only keys that begin with "agent:" lead to a session. A call from "channel:b" is therefore
    // refused without reaching `ask`.
    resolveDesktopSessionId: key => (key.startsWith('agent:') ? key : null),
  });
  await workbench.startAskUserServer();

  const client = new Client({ name: 'test', version: '1' });
  const env = {
    [ComputerUseVariable.AskUserUrl]: workbench.getAskUserCallbackUrl()!,
    [ComputerUseVariable.BridgeSecret]: workbench.getBridgeSecret(),
    [ComputerUseVariable.ClientModule]: join(folder, 'client.mjs'),
    [ComputerUseVariable.LogDir]: folder,
    [ComputerUseVariable.LogRetentionDays]: '7',
    [ComputerUseVariable.McpSdkRoot]: resolve('node_modules/@modelcontextprotocol/sdk'),
    [ComputerUseVariable.ZodRoot]: resolve('node_modules/zod'),
  };
  await client.connect(
    new StdioClientTransport({ command: process.execPath, args: [join(folder, 'server.mjs')], env }),
  );
  // The client goes first, which ends the server process before its folder is removed.
  onTestFinished(async () => {
    await client.close();
    await workbench.dispose();
    rmSync(folder, { recursive: true });
  });
  const type = (text: string, sessionKey?: string) =>
    client.callTool({ name: 'type', arguments: { window: '7', text }, _meta: { sessionKey } });

  // Three refusals: the user says no, the key leads to no session, and there is no key at all. The
  // typed file must not even exist afterwards.
  expect(await type('secret words', 'agent:a')).toMatchObject({ isError: true });
  expect(await type('secret words', 'channel:b')).toMatchObject({ isError: true });
  expect(await type('secret words')).toMatchObject({ isError: true });
  expect(existsSync(typed)).toBe(false);
  // The earlier no was not remembered, so the same session is asked again and can now succeed.
  answer = 'Allow';
  expect(await type('one ', 'agent:a')).not.toMatchObject({ isError: true });
  await type('two', 'agent:a');
  expect(readFileSync(typed, 'utf8')).toBe('one two');
  const shown = await client.callTool({
    name: 'take_screenshot',
    arguments: { window: '7' },
    _meta: { sessionKey: 'agent:c' },
  });
  // Three zero bytes are "AAAA" in base64.
  expect(shown.content).toMatchObject([{ type: 'image', mimeType: 'image/jpeg', data: 'AAAA' }, { text: 'Scale: 2' }]);
  // Cuts each entry after its second colon, which leaves the session key. "agent:a" appears twice,
  // for the no and for the yes; typing "two" added no question. "agent:c" had to be asked for
  // itself.
  expect(asked.map(question => question.split(':', 2).join(':'))).toEqual(['agent:a', 'agent:a', 'agent:c']);
  expect(asked[0]).toContain('Notepad');

  // The log lies in the same folder as the rest, and its name depends on the day, so it is found
  // by its ending.
  const log = readFileSync(join(folder, readdirSync(folder).find(name => name.endsWith('.log'))!), 'utf8');
  expect(log).toContain('type done after');
  expect(log).not.toContain('secret');
});
