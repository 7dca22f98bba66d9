import fs from 'node:fs';
import path from 'node:path';
import type { Shell } from '@shell/types';
import { createMainBridge } from '../bridge';
import { WebConsoleRpcRegistry } from '../bridge/webConsoleRegistry';
import { createProtector, initStore } from '../storage';
import { endInOrder } from './ending';
import { createLocalFileProtocolResponse } from './files/localFileScheme';
import { configureUserDataPath, withoutLinkSecrets } from './launch';
import { createLifecycle } from './lifecycle';
import { initLogger } from './log/logger';
import { StartupProfiler } from './startupProfiler';
import { StopList } from './stop';
import { contentSecurityPolicy, inlineScriptHashes, sanitizeResponseHeaders } from './window/contentSecurity';
import { MainWindow } from './window/mainWindow';

/** Brings the program up, from the user's directory to the window. `windowRoot` holds the built page. */
export async function start(shell: Shell, windowRoot: string) {
  const profiler = new StartupProfiler();
  configureUserDataPath(shell);
  if (!(await shell.app.lock())) {
    console.log('Already running: its window has been brought to the front.');
    return;
  }
  initLogger(path.join(shell.app.paths.userData, 'logs'));

  const lifecycle = createLifecycle();
  const stopList = new StopList();
  endInOrder(shell, lifecycle, stopList);

  profiler.mark('store');
  const protector = createProtector(null);
  const store = await initStore(shell.app, protector);
  stopList.onStop('store', () => store.close());
  profiler.measure('store');

  const bridge = createMainBridge(shell, new WebConsoleRpcRegistry());
  const mainWindow = new MainWindow({ shell, store, lifecycle });
  shell.app.on('secondInstance', (argv, cwd) => {
    console.debug('[Main] second-instance event', withoutLinkSecrets(argv), cwd);
    mainWindow.focus('second instance activation');
  });
  shell.scheme('localfile', createLocalFileProtocolResponse);
  const policy = contentSecurityPolicy(
    inlineScriptHashes(fs.readFileSync(path.join(windowRoot, 'index.html'), 'utf8')),
  );
  shell.responseHeaders((_url, headers) => ({
    ...sanitizeResponseHeaders(headers),
    'Content-Security-Policy': [policy],
  }));
  bridge.registerHandler('app:getVersion', () => shell.app.version);
  mainWindow.create();
}
