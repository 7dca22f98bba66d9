import { startTestShell, type TestShell } from '@support/shell';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { PageNotifications } from './desktop/pageNotifications';
import type { Windows } from './window/windows';

let started: TestShell;
beforeAll(async () => {
  started = await startTestShell();
});
afterAll(() => started.close());

test('where the system has no service of its own, the window shows notifications and hears clicks', async () => {
  const notifications = new PageNotifications(started.shell.windows as Windows);
  const clicked = vi.fn();
  const show = (id: string) =>
    notifications.show({ id, title: `Title of ${id}`, body: 'Body', onClick: () => clicked(id) });
  await expect(show('early')).rejects.toThrow('No page');

  const { page } = await started.open();
  expect(await page.run('Notification.permission')).toBe('granted');
  // The browser brings them to the system, where no test can click.
  await page.run(`globalThis.shown = {};
    globalThis.Notification = class {
      constructor(title, { tag }) { Object.assign(this, { title, tag }); shown[tag] = this; }
      close() { delete shown[this.tag]; this.onclose?.(); }
    }; 0`);
  await show('a');
  await show('b');
  await expect
    .poll(() => page.run('Object.values(shown).map(({ title }) => title)'))
    .toEqual(['Title of a', 'Title of b']);
  await page.run('shown.a.onclick()');
  await expect.poll(() => clicked.mock.calls).toEqual([['a']]);
  await notifications.closeAll();
  await expect.poll(() => page.run('Object.keys(shown)')).toEqual([]);
});
