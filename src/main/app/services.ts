import { startBrowser } from '../browser';
import { startSharing } from '../sharing';
import { startStorage } from '../storage';
import { startAgents } from './agents';
import { followAppearance } from './followAppearance';
import { registerNeutralAnswers } from './later';
import { collectLogEntries } from './log/collectLogEntries';
import { registerLogExport } from './log/logExport';
import { followNotificationSettings } from './notifications/followSettings';
import { noNotifications } from './notifications/types';
import { startDesktop } from './requests';
import type { Main } from './types';
import { reportUnreadableSettings } from './unreadableSettings';

/** Everything that the window can ask for. What follows the settings is told of a change in this order. */
export function startServices(main: Main) {
  followAppearance(main);
  reportUnreadableSettings(main);
  followNotificationSettings(main.settings, noNotifications);
  startDesktop(main);
  const { screenshots } = startBrowser(main);
  const agents = startAgents(main, screenshots);
  startStorage(main);
  startSharing(main);
  registerLogExport(main, () => collectLogEntries(main, agents.engine));
  registerNeutralAnswers(main.bridge);
  return agents;
}
