/*
 * Walks through the order of calls that access to the store needs: too early, ready, then
 * repeated, all against the same module state.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createProtector } from './protector';
import { getStore, initStore } from './storeAccess';

test('opens the store once, when the desktop is ready', async () => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'access-'));
  onTestFinished(() => fs.rmSync(folder, { recursive: true, force: true }));
  // The cast allows an object with just the fields that `initStore` reads.
  const app = { ready: false, paths: { userData: folder, app: folder } } as Parameters<typeof initStore>[0];
  const protector = createProtector(null);

  // This rejection is not remembered, so the same module can still open the store below.
  await expect(initStore(app, protector)).rejects.toThrow('Store accessed before app is ready.');
  expect(getStore).toThrow('Store is not initialized');
  app.ready = true;
  const store = await initStore(app, protector);
  expect([await initStore(app, protector), getStore()]).toEqual([store, store]);
  store.close();
});
