/*
 * Assembles the object that services of the main process take as their surroundings. Settings,
 * store and protector are the real ones over a temporary folder, the bridge is the test's own, and
 * the shell and main window are stubs. Services register their clean-up through `onStop`, and the
 * returned `stop` runs it.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Main } from '@main/app/types';
import { createProtector } from '@main/storage/protector';
import { Settings } from '@main/storage/settings';
import { SqliteStore } from '@main/storage/sqliteStore';
import { createTestBridge } from './mainBridge';

/** What the services of the main process are built from: a real database, and a desktop that does nothing. */
export async function createTestMain() {
  const userData = fs.mkdtempSync(path.join(os.tmpdir(), 'main-'));
  // Everything a service may write for the user lands in one folder, so removing that folder
  // clears it all.
  const own = { userData, appData: userData, resources: userData, home: userData, temp: userData };
  const paths = { app: process.cwd(), ...own };
  // Fixed bytes, so what one instance protects another one made the same way can read.
  const protector = createProtector(new Uint8Array(32).fill(7));
  const store = await SqliteStore.create(userData, protector);
  const stops: (() => unknown)[] = [];
  const window = createTestBridge();
  const main = {
    shell: {
      app: { packaged: false, ready: true, version: '1', paths, on() {} },
      net: { fetch, setProxyMode() {}, resolveProxy: async () => 'DIRECT' },
      windows: { all: () => [] },
      tray: { show() {}, remove() {} },
      microphone: { decide() {} },
    },
    store,
    settings: new Settings(store),
    protector,
    bridge: window.bridge,
    mainWindow: { on() {}, off() {}, ready: new Promise(() => {}), updateTitleBarOverlay() {} },
    lifecycle: {},
    onStop: (_place: string, stop: () => unknown) => stops.push(stop),
  } as unknown as Main;

  return {
    main,
    ...window,
    async stop() {
      // In the order of registration and one at a time, before the store closes, since a service
      // may still write to it while stopping.
      for (const stop of stops) await stop();
      store.close();
      fs.rmSync(userData, { recursive: true, force: true });
    },
  };
}
