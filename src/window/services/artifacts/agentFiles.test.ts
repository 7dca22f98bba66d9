// @vitest-environment happy-dom
import type { CoworkMessage, CoworkSession } from '@shared/cowork/records';
import { installTestBridge } from '@support/windowBridge';
import { store } from '@window/state/store';
import { expect, test } from 'vitest';
import { addAgentFiles } from './agentFiles';

test('files that the agent made are listed once, if they are there', async () => {
  const message = (fields: Partial<CoworkMessage>) => ({ content: '', timestamp: 1, ...fields }) as CoworkMessage;
  // The call's id is also its `toolUseId`, by which the result below is matched to it.
  const write = (id: string, path: string) =>
    message({ id, type: 'tool_use', metadata: { toolName: 'write', toolInput: { path }, toolUseId: id } });
  // Besides the written report and the answer, the messages hold files that must be left out: one
  // named by the user, one whose write failed and one from a thought.
  const messages = [
    message({ id: 'u', type: 'user', content: 'see [mine](/w/mine.md)' }),
    write('c1', 'report.md'),
    message({ id: 'r1', type: 'tool_result', metadata: { toolUseId: 'c1' } }),
    write('c2', 'refused.md'),
    message({ id: 'r2', type: 'tool_result', metadata: { toolUseId: 'c2', isError: true } }),
    message({ id: 't', type: 'assistant', content: '[a](/w/thought.md)', metadata: { isThinking: true } }),
    message({
      id: 'a',
      type: 'assistant',
      content: '[r](./report.md) [again](/w/report.md) [g](/w/gone.md) [h](/w/.env.md)',
    }),
  ];
  // Only `gone.md` is missing here. The others exist, so if they aren't listed, it is because of
  // who named them, a failure or a hidden name.
  const there = ['/w/report.md', '/w/thought.md', '/w/refused.md', '/w/mine.md', '/w/.env.md'];
  const bridge = installTestBridge({
    'dialog:statFile': path => ({ success: true, isFile: there.includes(path), isDirectory: false }),
  });
  const session = { id: 's', cwd: '/w', messages } as unknown as CoworkSession;
  await addAgentFiles(session);
  // The second run finds both entries in the store and must not add them again.
  await addAgentFiles(session);

  const listed = store.getState().artifact.artifactsBySession.s!;
  expect(listed.map(({ messageId, filePath }) => `${messageId} ${filePath}`)).toEqual([
    'c1 /w/report.md',
    'a /w/report.md',
  ]);
  // Two messages name the report, yet the disk is asked about it once: the first run merges equal
  // paths, and the second has nothing new to ask about it.
  expect(bridge.calls.filter(({ args }) => args[0] === '/w/report.md')).toHaveLength(1);
});
