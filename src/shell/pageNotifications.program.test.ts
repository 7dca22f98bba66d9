/*
 * Runs page notifications against a real shell and its browser page. The first test uses the shell
 * from `beforeAll`. The second starts a shell of its own, because it needs a page that loads
 * slowly and a window that is created hidden. What happens in the page reaches the test later, so
 * such results are polled instead of read once.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { startTestShell, type TestShell } from '@support/shell';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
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
  // This shell has no window yet, so the call has to fail instead of waiting for a page.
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
  // The replacement class files each notification under its tag, so `shown.a` exists only if the
  // id was passed on as the tag.
  await page.run('shown.a.onclick()');
  await expect.poll(() => clicked.mock.calls).toEqual([['a']]);
  await notifications.closeAll();
  await expect.poll(() => page.run('Object.keys(shown)')).toEqual([]);
});

test('a window that started hidden gets its page for the first notification, and stays hidden', async () => {
  // Meanwhile the page tells that it has the focus, because the browser shows every new window.
  const slowScript = createServer((_request, response) => setTimeout(() => response.end(), 1000));
  await new Promise<void>(resolve => slowScript.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void slowScript.close());
  const { port } = slowScript.address() as AddressInfo;
  const other = await startTestShell(`<!doctype html><script src="http://127.0.0.1:${port}"></script>`);
  const bounds = { x: 0, y: 0, width: 900, height: 700 };
  const window = other.shell.windows.create({ bounds, title: 'a', background: '#fff', bridge: true, hidden: true });
  const focused = vi.fn();
  window.on('focus', focused);
  const notifications = new PageNotifications(other.shell.windows as Windows);
  const show = (id: string) => notifications.show({ id, title: 'Title', body: 'Body', onClick() {} });
  // Both calls start while the script still holds the page back for a second. If either of them
  // failed with "No page", `Promise.all` would reject.
  await Promise.all([show('a'), show('b')]);
  await expect.poll(() => window.minimised).toBe(true);
  // The empty list means that the focus the page reported while loading did not become a `focus`
  // event of the window.
  expect([window.visible, focused.mock.calls]).toEqual([false, []]);
  await other.close();
});
