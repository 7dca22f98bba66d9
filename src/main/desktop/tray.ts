import type { Main } from '@main/app/types';
import { APP_NAME } from '@main/ground/constants';
import type { MenuItem } from '@shell/types';
import { t } from './texts';

/** Tasks that are done and that the user has not seen. */
export interface TrayReminder {
  count: number;
  /** Opens the latest of them. */
  onClick(): void;
}

export interface TrayDeps {
  icon: string;
  /** Sends the event to the main window once its page can hear it. */
  sendToPage(channel: string): void;
  openWebConsole(): unknown;
}

/** Shows the program's icon beside the clock, from the moment the main window is ready. */
export function startTray(main: Main, { icon, sendToPage, openWebConsole }: TrayDeps) {
  const { shell, settings, mainWindow, onStop } = main;
  let reminder: TrayReminder | undefined;
  let isShown = false;

  const showWindow = () => mainWindow.focus('click in the tray');
  const showWindowFor = (channel: string) => {
    if (!mainWindow.current) return;
    showWindow();
    sendToPage(channel);
  };

  function items(): MenuItem[] {
    const separator: MenuItem = { type: 'separator' };
    return [
      ...(reminder ? [{ label: t('trayViewCompletedTask'), click: reminder.onClick }, separator] : []),
      { label: t('trayShowWindow'), click: showWindow },
      { label: t('trayNewTask'), click: () => showWindowFor('app:newTask') },
      { label: t('trayOpenWebConsole'), click: openWebConsole },
      separator,
      { label: t('traySettings'), click: () => showWindowFor('app:openSettings') },
      separator,
      { label: t('trayQuit'), click: () => shell.app.quit() },
    ];
  }

  function update(): void {
    if (!isShown) return;
    shell.tray.show({
      icon,
      tooltip: reminder ? t('trayCompletedTaskTooltip', { count: reminder.count }) : APP_NAME,
      items: items(),
      onClick: reminder?.onClick ?? showWindow,
    });
  }

  void mainWindow.ready.then(() => {
    isShown = true;
    update();
  });
  settings.follow(config => config.language, update);
  onStop('tray', () => {
    isShown = false;
    shell.tray.remove();
  });

  return {
    updateTrayReminder(changed: TrayReminder): void {
      reminder = changed.count > 0 ? changed : undefined;
      update();
    },
  };
}
