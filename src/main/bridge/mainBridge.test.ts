import { api, auth } from '@shared/accounts/bridge';
import { log, shell, windowFrame } from '@shared/app/bridge';
import { eventOf } from '@shared/bridge/define';
import { agents, cowork } from '@shared/cowork/bridge';
import { engine } from '@shared/openclawEngine/bridge';
import { createTestBridge } from '@support/mainBridge';
import { expect, test } from 'vitest';
import { sendTo } from './mainBridge';

const { bridge, page, ask, sent, sentToBrowsers } = createTestBridge();

test('a handled request is answered with a record of its success or of why it failed', async () => {
  bridge.handle(cowork.renameSession, 'Failed to rename session', async ({ title }) => {
    if (title !== 'New') throw new Error(title);
  });
  bridge.handle(agents.delete, 'Failed to delete agent', () => ({ deleted: true }));
  bridge.handle(cowork.getConfig, 'Failed to get config', () => ({ success: false, error: 'not now', code: 'later' }));

  expect(await ask('cowork:session:rename', { title: 'New' })).toEqual({ success: true });
  expect(await ask('cowork:session:rename', { title: 'Bad title' })).toEqual({ success: false, error: 'Bad title' });
  expect(await ask('cowork:session:rename', { title: '' })).toEqual({
    success: false,
    error: 'Failed to rename session',
  });
  expect(await ask('agents:delete', 'a')).toEqual({ success: true, deleted: true });
  expect(await ask('cowork:config:get')).toEqual({ success: false, error: 'not now', code: 'later' });
});

test('an answer without a record comes as it is, and handlers can know the page that asks', async () => {
  bridge.answerFrom(windowFrame.isMaximized, sender => sender === page);
  const off = bridge.answer(log.fromRenderer, (level, tag, message) => `${level} ${tag} ${message}`);
  expect(await ask('window:isMaximized')).toBe(true);
  expect(await ask('log:fromRenderer', 'info', 'App', 'hello')).toBe('info App hello');
  off();
  await expect(ask('log:fromRenderer')).rejects.toThrow('No handler');
});

test('browsers hear the events that the table lets them hear, and nothing that is sent to one page', () => {
  bridge.publish(cowork.onSessionsChanged, { sessionIds: ['a'] });
  bridge.publish(auth.onCallback, { code: 'secret' });
  sendTo(page, eventOf(api.onStreamData, 'r1'), 'text');
  expect(sent).toEqual([
    ['cowork:sessions:changed', { sessionIds: ['a'] }],
    ['auth:callback', { code: 'secret' }],
    ['api:stream:r1:data', 'text'],
  ]);
  expect(sentToBrowsers).toEqual([['cowork:sessions:changed', { sessionIds: ['a'] }]]);
});

// Never called: each line is a fault that the compiler has to find.
function faults() {
  // @ts-expect-error There is no such member.
  bridge.handle(cowork.renameSesion, 'Failed', () => {});
  // @ts-expect-error The window sends `title`.
  bridge.handle(cowork.renameSession, 'Failed', ({ name }) => void name);
  // @ts-expect-error The window sends one text.
  bridge.handle(cowork.stopSession, 'Failed', (sessionId: number) => void sessionId);
  // @ts-expect-error The window gets `config`.
  bridge.handle(cowork.getConfig, 'Failed', () => ({ settings: {} }));
  // @ts-expect-error The window gets `deleted` as a boolean.
  bridge.handle(agents.delete, 'Failed', async () => ({ deleted: 'yes' }));
  // @ts-expect-error The handler gets what `send` makes of the arguments.
  bridge.handle(cowork.listSubagentSessions, 'Failed', (parentSessionId: string) => ({ runs: [parentSessionId] }));
  // @ts-expect-error A failure has to say why.
  bridge.handle(shell.openPath, 'Failed', () => {});
  // @ts-expect-error The window gets a status with every answer.
  bridge.answer(engine.getStatus, () => ({ success: true }));
  // @ts-expect-error The window hears of `sessionIds`.
  bridge.publish(cowork.onSessionsChanged, { ids: [] });
  // @ts-expect-error The event has a payload.
  bridge.publish(cowork.onSessionsChanged);
  // @ts-expect-error The event has none.
  bridge.publish(auth.onQuotaChanged, {});
  // @ts-expect-error A request is no event.
  bridge.publish(cowork.stopSession, 'a');
}
void faults;
