/**
 * Names IPC channels for app settings, the clipboard, dialogs, the shell, data migration and the
 * web console, grouped by area. `as const` makes each value a literal type, so code can derive
 * unions from a group and can't assign to its members. The strings are the contract between caller
 * and handler: both ends must use the same one, or a call finds no handler.
 */
export const AppIpcChannel = {
  GetKeyfromAttribution: 'app:getKeyfromAttribution',
  OpenSystemNotificationSettings: 'app:openSystemNotificationSettings',
} as const;

export const AppSettingsIpc = {
  GetAutoLaunch: 'app:getAutoLaunch',
  SetAutoLaunch: 'app:setAutoLaunch',
  GetPreventSleep: 'app:getPreventSleep',
  SetPreventSleep: 'app:setPreventSleep',
} as const;

export const ClipboardIpc = {
  WriteText: 'clipboard:writeText',
  WriteImageFromFile: 'clipboard:writeImageFromFile',
  WriteImageFromDataUrl: 'clipboard:writeImageFromDataUrl',
} as const;

/**
 * Prefixed with `openclaw:`, just as the bridge table nests `dataMigration` under `openclaw`.
 */
export const DataMigrationIpc = {
  Backup: 'openclaw:dataMigration:backup',
  Restore: 'openclaw:dataMigration:restore',
  GetLastRestoreResult: 'openclaw:dataMigration:getLastRestoreResult',
} as const;

export const DialogIpc = {
  StatFile: 'dialog:statFile',
  ReadTextFile: 'dialog:readTextFile',
} as const;

export const ShellIpc = {
  OpenPath: 'shell:openPath',
  ShowItemInFolder: 'shell:showItemInFolder',
  OpenExternal: 'shell:openExternal',
  OpenHtmlInBrowser: 'shell:openHtmlInBrowser',
  GetAppsForFile: 'shell:getAppsForFile',
  GetBrowserApps: 'shell:getBrowserApps',
  OpenPathWithApp: 'shell:openPathWithApp',
  OpenUrlWithApp: 'shell:openUrlWithApp',
} as const;

export const WebConsoleIpc = {
  GetStatus: 'web-console:getStatus',
  Open: 'web-console:open',
  Stop: 'web-console:stop',
} as const;
