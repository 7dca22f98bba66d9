/*
 * Starts the parts of the main process and hands each what it needs from the others. The order
 * matters: the desktop's notifications and the browser's screenshots go into the agents, and the
 * agents' engine goes into the backup. Links that run the other way are callbacks, which look up
 * the agents when called.
 */
import { getAccountService } from '../accounts';
import { startWebConsole } from '../bridge';
import { startBrowser } from '../browser';
import { startDesktop } from '../desktop';
import { startSharing } from '../sharing';
import { startStorage } from '../storage';
import { startAgents } from './agents';
import { registerBackupRequest } from './dataMigration/backup';
import { registerRestoreRequests } from './dataMigration/restore';
import { followAppearance } from './followAppearance';
import { registerNeutralAnswers } from './later';
import { collectLogEntries } from './log/collectLogEntries';
import { registerLogExport } from './log/logExport';
import { registerDesktopRequests } from './requests';
import type { Main } from './types';
import { reportUnreadableSettings } from './unreadableSettings';

/** Everything that the window can ask for. What follows the settings is told of a change in this order. */
export function startServices(main: Main) {
  followAppearance(main);
  reportUnreadableSettings(main);
  const { openWebConsole } = startWebConsole(main, {
    // `agents` is a constant that is only set further down. This function, `getTaskFolders` and
    // `findSession` may therefore be passed on now but not called before `startAgents` has
    // returned; an earlier call would throw a ReferenceError.
    getHomeFolders() {
      const { getConfig, listAgents } = agents.getCoworkStore();
      // The general working folder comes first, then one for each agent; repeats are not removed
      // here.
      return [getConfig().workingDirectory, ...listAgents().map(agent => agent.workingDirectory)];
    },
    getTaskFolders: () => agents.getCoworkStore().listRecentSessionCwds(0),
    getAccountServiceUrl: () => getAccountService()?.api,
  });
  const { notifications } = startDesktop(main, {
    findSession: id => agents.getCoworkStore().getSession(id, 0),
    openWebConsole,
  });
  registerDesktopRequests(main);
  const { screenshots } = startBrowser(main);
  const agents = startAgents(main, screenshots, notifications);
  const migration = startStorage(main);
  // Backup and restore share the one `migration` object that `startStorage` returned.
  registerBackupRequest(main, migration, agents.engine);
  registerRestoreRequests(main, migration);
  startSharing(main);
  registerLogExport(main, () => collectLogEntries(main, agents.engine));
  registerNeutralAnswers(main.bridge);
  return agents;
}
