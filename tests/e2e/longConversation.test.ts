import { TaskRoom } from '@support/taskRoom';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;

beforeAll(async () => {
  room = await TaskRoom.open();
  await room.workbench.page.evaluate(() => window.desktopBridge.store.set('privacy_agreed', true));
  await room.workbench.page.reload();
});
afterAll(() => room.close());

const see = (text: string) => room.workbench.page.locator(`::-p-text(${text})`).setTimeout(15_000).wait();
const press = (name: string) => room.workbench.page.locator(`::-p-aria(${name}[role="button"])`).click();

test('a question aside is answered while the task goes on, and leaves no trace in it', async () => {
  const { page } = room.workbench;
  room.model.play(
    [{ text: 'The first step took nine minutes.' }, { tool: 'exec', input: { command: 'sleep 6; echo slept' } }],
    request => {
      const asked = JSON.stringify(request.body.messages);
      return asked.includes('A question aside') ? 'It took **nine minutes**.' : 'Done with it all.';
    },
    'Done with it all.',
  );
  const id = await room.start('Do the steps');
  await page.locator('nav ::-p-text(Do the steps)').click();
  await see('nine minutes');

  const answer = await page.waitForSelector('[data-cowork-assistant-message-id] p');
  const box = (await answer!.boundingBox())!;
  await page.mouse.move(box.x + 2, box.y + box.height / 2);
  await page.mouse.down();
  await page.mouse.move(box.x + 180, box.y + box.height / 2, { steps: 5 });
  await page.mouse.up();
  await see('Ask aside');
  await press('Ask aside');
  await page.keyboard.type('How long was it?');
  await page.keyboard.press('Enter');
  await see('It took');
  const session = await room.ended(id);
  expect(session.messages.map(({ type }) => type)).toEqual([
    'user',
    'assistant',
    'tool_use',
    'tool_result',
    'assistant',
  ]);
  expect(JSON.stringify(session.messages)).not.toContain('How long was it?');
});
