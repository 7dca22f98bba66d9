/*
 * Builds the desktop side of the program once at start-up: the tray, the notifications, and the
 * handlers for sleep, login item, system settings and permissions. The tray comes first, because
 * the notification manager needs its `updateTrayReminder` to show finished tasks there. Window,
 * settings and sessions are passed on as functions, so they are looked up at the time of use. The
 * returned manager is how other domains report finished tasks and waiting requests.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Main } from '@main/app/types';
import { normalizeNotificationSettings } from '@shared/app/notificationSettings';
import { cowork } from '@shared/cowork/bridge';
import type { CoworkSession } from '@shared/cowork/records';
import { registerLoginItemRequests } from './loginItem';
import { createCountBadge } from './notifications/attention';
import { DesktopNotificationManager } from './notifications/desktopNotificationManager';
import { followNotificationSettings } from './notifications/followSettings';
import { createSessionOpener } from './notifications/openFromNotification';
import { registerSystemSettingsRequest } from './notifications/systemSettings';
import { createPageDelivery } from './pageDelivery';
import { registerPermissionIpcHandlers } from './permissions/calendar';
import { registerVoiceInputPermissionHandler } from './permissions/microphone';
import { registerSleepRequests } from './sleep';
import { startTray } from './tray';
import type { Notifications } from './types';

export interface DesktopNeighbours {
  findSession(sessionId: string): Pick<CoworkSession, 'title' | 'parentSessionId' | 'forkedAt'> | null;
  openWebConsole(): unknown;
}

/** Makes the program part of the user's desktop. */
export function startDesktop(main: Main, neighbours: DesktopNeighbours): { notifications: Notifications } {
  const { shell, settings, bridge, mainWindow } = main;
  const icon = join(shell.app.paths.app, 'dist', 'window', 'logo.png');
  const deliver = createPageDelivery(main);
  const { updateTrayReminder } = startTray(main, {
    icon,
    // The window is looked up when the callback runs. If there is none by then, the event is
    // dropped without an error.
    sendToPage: channel => deliver(() => mainWindow.current?.page.send(channel)),
    openWebConsole: neighbours.openWebConsole,
  });
  const notifications = new DesktopNotificationManager({
    system: shell.notifications,
    icon: existsSync(icon) ? icon : undefined,
    getWindow: () => mainWindow.current,
    // Normalized at each call, so a changed setting counts without building the manager again.
    getSettings: () => normalizeNotificationSettings(settings.get().notificationSettings),
    findSession(sessionId) {
      // An unknown session stays null. With a parent and no `forkedAt` the result is `isHelper:
      // true`; with both set it is false.
      const session = neighbours.findSession(sessionId);
      // A fork has a parent too, but works for the user.
      return session && { title: session.title, isHelper: !!session.parentSessionId && !session.forkedAt };
    },
    focusMainWindow: reason => mainWindow.focusForReason(reason),
    openSession: createSessionOpener(main, deliver),
    updateTrayReminder,
    showCount: createCountBadge(shell.attention),
  });
  followNotificationSettings(settings, notifications);
  mainWindow.on('focus', () => notifications.handleWindowFocused());
  bridge.handle(cowork.markSessionViewed, '', sessionId => notifications.markSessionViewed(sessionId));
  bridge.handle(cowork.setActiveSession, '', sessionId => notifications.setActiveSession(sessionId));
  registerSystemSettingsRequest(main);
  registerSleepRequests(main);
  registerLoginItemRequests(main);
  registerPermissionIpcHandlers(main);
  registerVoiceInputPermissionHandler(main);
  return { notifications };
}
