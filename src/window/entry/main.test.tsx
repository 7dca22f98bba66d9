// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

beforeEach(() => {
  vi.resetModules();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.stubGlobal('desktopBridge', {});
  document.body.innerHTML = '<div id="root"><div role="status">Starting</div></div>';
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const failing = (message: string) => () => {
  throw new Error(message);
};

test.each([
  [
    'is opened in a browser without a link',
    () => {
      vi.stubGlobal('desktopBridge', undefined);
      vi.stubGlobal('fetch', async () => new Response('{}', { status: 401 }));
    },
    'not paired',
  ],
  [
    'cannot draw its first screen',
    () => void vi.doMock('./Application', () => ({ Application: failing('No screen') })),
    'No screen',
  ],
])('a page that %s says why', async (_, prepare, reason) => {
  prepare();
  await import('./main');
  await vi.waitFor(() => expect(document.querySelector('[role=alert]')?.textContent).toContain(reason));
});
