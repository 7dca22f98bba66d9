/*
 * Brings the program up in a fixed order: the user data directory, the lock, the log, and then the
 * store, the window and the services. Each step relies on earlier ones, as the store needs the
 * protector and the services need the store and the window. What the services share travels in one
 * `Main` object, and what has to be ended later is collected in one `StopList`. An error thrown by
 * an awaited step ends in failToStart, which shows it and exits.
 */
import fs from 'node:fs';
import path from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { ArtifactPreviewProtocol } from '@shared/artifacts/constants';
import type { Shell } from '@shell/types';
import { createMainBridge } from '../bridge';

import { isAutoLaunched } from '../desktop';
import { createProtector, initStore, Settings, settleRestores } from '../storage';
import { endInOrder } from './ending';
import { createLocalFileProtocolResponse } from './files/localFileScheme';
import { configureUserDataPath, receiveLaunches } from './launch';
import { createLifecycle } from './lifecycle';
import { getLogFilePath, initLogger, logUncaughtErrors } from './log/logger';
import { startServices } from './services';
import { failToStart } from './startFailure';
import { StartupProfiler } from './startupProfiler';
import { StopList } from './stop';
import type { Main } from './types';
import { applyContentSecurityPolicy } from './window/contentSecurity';
import { MainWindow } from './window/mainWindow';

/** Starts the program. `windowRoot` is the folder of the built page. */
export async function start(shell: Shell, windowRoot: string) {
  try {
    configureUserDataPath(shell);
    const { userData } = shell.app.paths;
    fs.mkdirSync(userData, { recursive: true });
    keepToUser(userData);
    // A second launch ends here, before it sets up the logger or opens the store that the running
    // program is using.
    if (!(await shell.app.lock())) {
      console.log('Already running: its window will come to the front.');
      process.exit(0);
    }
    initLogger(path.join(userData, 'logs'));
    logUncaughtErrors();
    await initApp(shell, windowRoot);
  } catch (error) {
    await failToStart(shell, error);
  }
}

/** Makes the directory private, because it contains memories, logs and pasted files. */
function keepToUser(userData: string) {
  try {
    // 0o700 leaves reading, writing and entering to the owner and takes all rights from the group
    // and others.
    fs.chmodSync(userData, 0o700);
  } catch (error) {
    // Not every file system supports permissions. The program works without them.
    console.warn(`Could not restrict the rights of ${userData}:`, error);
  }
}

async function initApp(shell: Shell, windowRoot: string) {
  const profiler = new StartupProfiler();
  const lifecycle = createLifecycle();
  const stopList = new StopList();
  const { onStop } = stopList;
  // The list is still empty here. Whatever is registered later is found through the same object.
  endInOrder(shell, lifecycle, stopList);

  // Awaited before initStore, so this function has not opened the database yet.
  await settleRestores(shell.app.paths);

  profiler.mark('masterKey');
  const protector = createProtector(await shell.secrets.masterKey());
  profiler.measure('masterKey');

  profiler.mark('store');
  const store = await initStore(shell.app, protector);
  // Registered first but ended last: the place "store" decides, not the time of registration.
  onStop('store', () => store.close());
  profiler.measure('store');

  // The browser takes a moment to start. Everything below is ready before its page needs it.
  profiler.mark('window');
  const mainWindow = new MainWindow({ shell, store, lifecycle, startsHidden: isAutoLaunched(shell) });
  // The policy and the scheme are set before create(), so that they already apply when the window
  // loads its page. The hashes of the inline scripts come from index.html as it is on disk now.
  applyContentSecurityPolicy(shell, fs.readFileSync(path.join(windowRoot, 'index.html'), 'utf8'));
  shell.scheme(ArtifactPreviewProtocol.LocalFile, createLocalFileProtocolResponse);
  mainWindow.create();
  // Let the browser start first, instead of after everything below.
  await setImmediate();
  // A quit may have begun during the pause. Without this check, services would be started while
  // the program is ending.
  if (lifecycle.isQuitting) return;

  const bridge = createMainBridge(shell);
  const main: Main = {
    shell,
    store,
    settings: new Settings(store),
    protector,
    bridge,
    mainWindow,
    lifecycle,
    onStop,
    // The arrow function keeps `this`: `run` is a plain method and would lose its list if it were
    // passed on bare. `onStop` is an arrow field and can be passed as it is.
    runAppCleanup: reason => stopList.run(reason),
  };
  const services = startServices(main);
  // Has to follow startServices, which supplies the handler for deep links.
  receiveLaunches(shell, lifecycle, mainWindow, services.handleDeepLink);

  // The window phase lasts from before the constructor until the page has loaded, so it also
  // contains the set-up of the services in between.
  mainWindow.once('loaded', () => {
    profiler.measure('window');
    console.log(profiler.summary());
    process.stdout.write(`Kelvra Vorlo Code is running; Ctrl+C ends it. Log: ${getLogFilePath()}\n`);
  });
  // Not awaited, so start() returns while the services may still be working.
  void services.run();
}
