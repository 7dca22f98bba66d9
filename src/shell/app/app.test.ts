/*
 * Checks that App keeps an early launch until somebody listens for it.
 */
import { expect, test, vi } from 'vitest';
import { App } from './app';

test('a launch during the start is received once the program listens', async () => {
  const app = new App(
    { id: 'test', name: 'Test', version: '1', root: '/' },
    {
      async claim(_launch, launched) {
        // Reported before claim has even returned; lock() still finishes, because claim doesn't
        // wait for the launch to be delivered.
        launched({ argv: ['node', 'main', 'a link'], cwd: '/' });
        return true;
      },
      async release() {},
    },
  );
  await app.lock();
  const received = vi.fn();
  app.on('secondInstance', received);
  await vi.waitFor(() => expect(received.mock.calls).toEqual([[['node', 'main', 'a link'], '/']]));
});
