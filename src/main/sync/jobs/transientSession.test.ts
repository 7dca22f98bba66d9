/*
 * Follows one fetch function through the places where a conversation can be found: the store, the
 * gateway and the transcript folder. The test goes through them in that order and empties the
 * earlier source before it checks the next. The fake client answers with whatever `messages` holds
 * at the time of the call, so assigning the variable changes the gateway's history.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { CoworkStore } from '@main/cowork/store/coworkStore';
import { agentSessionsDir, type GatewayClientLike } from '@shared/runtime';
import { createTestDatabase } from '@support/database';
import { expect, onTestFinished, test } from 'vitest';
import { fetchSessionByKey } from './transientSession';

/**
 * Has the 36 hex digits and hyphens that the key's pattern asks for. A shorter id would not lead
 * to a transcript.
 */
const RUN_ID = '11111111-2222-3333-4444-555555555555';
const RUN_KEY = `agent:main:cron:tea:run:${RUN_ID}`;

test('the key of a job stands for its whole conversation, that of a run for the run alone', async () => {
  const store = new CoworkStore(createTestDatabase());
  const stateDir = fs.mkdtempSync(path.join(os.tmpdir(), 'state-'));
  onTestFinished(() => fs.rmSync(stateDir, { recursive: true }));
  const { id } = store.createSession('Tea', '');
  store.updateSession(id, { claudeSessionId: 'agent:main:cron:tea' });
  // Needed for the first check: a session found by its stored key is passed over while it has no
  // messages.
  store.addMessage(id, { type: 'user', content: 'Make tea.' });
  let messages: unknown[] = [{ role: 'user', content: 'From the gateway.', timestamp: 5 }];
  const client = { request: async () => ({ messages }) } as unknown as GatewayClientLike;
  const fetch = (key: string) => fetchSessionByKey({ store, stateDir, getGatewayClient: () => client }, key);

  expect(await fetch('agent:main:cron:tea')).toMatchObject({ id });
  expect(await fetch(`agent:main:crubelai:${id}`)).toMatchObject({ id });
  expect(await fetch(RUN_KEY)).toMatchObject({ messages: [{ content: 'From the gateway.', timestamp: 5 }] });

  // One gateway message with text and a call becomes two messages, the text first, and both take
  // its timestamp 6.
  const call = { type: 'toolCall', id: 'a', name: 'exec', arguments: { command: 'boil' } };
  messages = [
    { role: 'assistant', content: [{ type: 'text', text: 'Boiling.' }, call], timestamp: 6 },
    { role: 'toolResult', toolName: 'exec', toolCallId: 'a', content: 'Hot.', timestamp: 7 },
  ];
  expect((await fetch(RUN_KEY))!.messages).toMatchObject([
    { type: 'assistant', content: 'Boiling.', timestamp: 6 },
    { type: 'tool_use', metadata: { toolName: 'exec', toolInput: { command: 'boil' }, toolUseId: 'a' }, timestamp: 6 },
    { type: 'tool_result', content: 'Hot.', metadata: { toolUseId: 'a' }, timestamp: 7 },
  ]);

  messages = [];
  // The agent's folder does not exist yet, which counts as no transcript instead of an error.
  expect(await fetch(RUN_KEY)).toBeNull();
  const folder = path.join(stateDir, agentSessionsDir('main'));
  fs.mkdirSync(folder, { recursive: true });
  const line = { type: 'message', message: { role: 'assistant', content: 'Put away.', timestamp: 7 } };
  // The name has the ending of a transcript that was put away. The second line is not JSON and
  // must be skipped without losing the first.
  fs.writeFileSync(path.join(folder, `${RUN_ID}.jsonl.deleted.9`), `${JSON.stringify(line)}\nbroken`);
  expect(await fetch(RUN_KEY)).toMatchObject({
    id: `transient-${RUN_KEY}`,
    messages: [{ type: 'assistant', content: 'Put away.', timestamp: 7 }],
  });
});
