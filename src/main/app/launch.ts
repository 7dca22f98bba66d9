import path from 'node:path';
import { APP_NAME, APP_PROTOCOL_SCHEMES } from '@main/ground/constants';
import { developmentUrl } from '@main/ground/development';
import type { Shell } from '@shell/types';
import type { Lifecycle } from './lifecycle';
import type { MainWindow } from './window/mainWindow';

/** Sets the user data directory. With different values of the variable, two instances can run independently. */
export function configureUserDataPath(shell: Shell, env = process.env) {
  const wanted = env.VORLO_CODE_USER_DATA_DIR?.trim();
  const preferred = wanted ? path.resolve(wanted) : path.join(shell.app.paths.appData, APP_NAME);
  const old = shell.app.paths.userData;
  if (old === preferred) return;
  shell.app.setUserData(preferred, wanted ? { VORLO_CODE_USER_DATA_DIR: preferred } : {});
  console.log(`[Main] userData path updated: ${old} -> ${preferred}`);
}

/** Handles later launches, which only pass on their arguments, and clicks on the dock icon. */
export function receiveLaunches(
  { app, windows }: Shell,
  lifecycle: Lifecycle,
  mainWindow: MainWindow,
  openDeepLink: (link: string) => void,
) {
  // Links would open a program under development.
  if (!developmentUrl()) {
    void mainWindow.ready
      .then(() => app.deepLinks(APP_PROTOCOL_SCHEMES))
      .catch(error => console.warn('[Main] the system will not open our links:', error));
  }
  app.on('secondInstance', (argv, cwd) => {
    console.debug('[Main] second-instance event', withoutLinkSecrets(argv), cwd);
    if (lifecycle.isDataMigrationRestoreInProgress) {
      console.log('[DataMigration] ignored second-instance activation while restore is in progress.');
      return;
    }
    if (lifecycle.isQuitting) {
      // The user has quit, but wants the program again before it has ended.
      app.relaunch();
      return;
    }
    const link = findAppDeepLink(argv);
    if (link) openDeepLink(link);
    mainWindow.focus('second instance activation');
  });
  app.on('activate', () => {
    if (lifecycle.isDataMigrationRestoreInProgress) return;
    if (mainWindow.current || windows.all().length === 0) mainWindow.create();
  });
}

export function findAppDeepLink(args: string[]): string | undefined {
  return args.find(isDeepLink);
}

/** Removes the query of links for the log, because a sign-in link contains a code there. */
export function withoutLinkSecrets(args: string[]): string[] {
  return args.map(arg => (/^[a-z][a-z\d+.-]*:\/\//i.test(arg) ? arg.replace(/[?#].*$/s, '') : arg));
}

function isDeepLink(arg: string) {
  return APP_PROTOCOL_SCHEMES.some(scheme => arg.startsWith(`${scheme}://`));
}
