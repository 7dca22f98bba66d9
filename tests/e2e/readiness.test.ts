/*
 * Asks through the bridge whether the chosen model answers, once with a reply and once with a
 * refusal. The checks use up the scripted answers in order, so the good one comes first.
 */
import { TaskRoom } from '@support/taskRoom';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;
beforeAll(async () => {
  room = await TaskRoom.open();
});
afterAll(() => room.close());

test('the window learns whether the chosen model answers', async () => {
  const { workbench, model } = room;
  const check = () => workbench.page.evaluate(() => window.desktopBridge.cowork.checkApiConfig({ probeModel: true }));
  model.play('ok', { status: 401, message: 'Wrong key' });
  // The window gets an empty apiKey, although the requests below carry the real one.
  expect(await check()).toMatchObject({ hasConfig: true, config: { model: 'model', apiKey: '' } });
  expect(await check()).toEqual({ hasConfig: false, config: null, error: 'Model validation failed (401): Wrong key' });
  expect(model.requests.map(({ headers, path }) => [headers.authorization, path])).toEqual([
    ['Bearer sk-for-tests', '/v1/chat/completions'],
    ['Bearer sk-for-tests', '/v1/chat/completions'],
  ]);
  expect(workbench.log()).not.toContain('sk-for-tests');
});
