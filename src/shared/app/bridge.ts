import type { MiniMaxSignIn } from '../accounts/providerSignIn';
import type { AccountService } from '../accounts/session';
import { event, keyedEvent, notice, request } from '../bridge/define';
import type { IpcFailure, IpcResult } from '../bridge/result';
import type { AppSettingsAutoLaunchErrorCode } from './autoLaunch';
import {
  AppIpcChannel,
  AppSettingsIpc,
  ClipboardIpc,
  DataMigrationIpc,
  DialogIpc,
  ShellIpc,
  WebConsoleIpc,
} from './channels';
import type { DataMigrationRestoreAnswer, DataMigrationRestoreResult } from './dataMigration';
import { PermissionIpcChannel, type SystemPermissionStatus } from './permissions';
import type { ShellOpenFailureReason } from './shellOpen';
import type { WebConsoleStatus } from './webConsole';

export interface FileFilter {
  name: string;
  extensions: string[];
}

/** An application that can open a file, as the window lists it. */
export interface ShellAppInfo {
  name: string;
  /** What launching needs. */
  path: string;
  isDefault: boolean;
  bundleId?: string;
  /** A PNG data URL. */
  icon?: string;
}

export type ShellOpenResult = { success: true } | (IpcFailure & { reason: ShellOpenFailureReason });

export interface WindowState {
  isMaximized: boolean;
  isFullscreen: boolean;
  isFocused: boolean;
}

/** The outside services that this program uses. */
export interface ProgramServices {
  /** The address of the public registry of skills, without a slash at its end. */
  clawHub: string;
  /** Null if there is no account service. */
  account: AccountService | null;
  /** Null if this copy has no client id for it. */
  minimax: MiniMaxSignIn | null;
  /** Whether the user can sign in to xAI. */
  xai: boolean;
}

export const appInfo = {
  getVersion: request<[], string>('app:getVersion', { web: true }),
  getServices: request<[], ProgramServices>('app:getServices', { web: true }),
  getSystemLocale: request<[], string>('app:getSystemLocale', { web: true }),
  relaunch: request<[], void>('app:relaunch'),
  getKeyfromAttribution: request<[], unknown>(AppIpcChannel.GetKeyfromAttribution, { web: 'null' }),
  openSystemNotificationSettings: request<[]>(AppIpcChannel.OpenSystemNotificationSettings),
};

export const autoLaunch = {
  get: request<[], IpcResult<{ enabled: boolean }>>(AppSettingsIpc.GetAutoLaunch),
  set: request<
    [enabled: boolean],
    { success: boolean; enabled?: boolean; error?: string; errorCode?: AppSettingsAutoLaunchErrorCode }
  >(AppSettingsIpc.SetAutoLaunch),
};

export const permissions = {
  checkCalendar: request<[], IpcResult<{ status: SystemPermissionStatus; autoRequested?: boolean }>>(
    PermissionIpcChannel.CheckCalendar,
  ),
  requestCalendar: request<[], IpcResult<{ granted: boolean; status: SystemPermissionStatus }>>(
    PermissionIpcChannel.RequestCalendar,
  ),
};

export const preventSleep = {
  get: request<[], IpcResult<{ enabled: boolean }>>(AppSettingsIpc.GetPreventSleep),
  set: request<[enabled: boolean]>(AppSettingsIpc.SetPreventSleep),
};

export const clipboard = {
  writeText: request<[text: string]>(ClipboardIpc.WriteText),
  writeImageFromFile: request<[path: string]>(ClipboardIpc.WriteImageFromFile),
  writeImageFromDataUrl: request<[dataUrl: string]>(ClipboardIpc.WriteImageFromDataUrl),
};

export const dialog = {
  selectDirectory: request<[], IpcResult<{ path: string | null }>>('dialog:selectDirectory'),
  selectFile: request<[options?: { title?: string; filters?: FileFilter[] }], IpcResult<{ path: string | null }>>(
    'dialog:selectFile',
  ),
  selectFiles: request<[options?: { title?: string; filters?: FileFilter[] }], IpcResult<{ paths: string[] }>>(
    'dialog:selectFiles',
  ),
  showMessageBox: request<[options: { type?: string; title?: string; message: string }], unknown>(
    'dialog:showMessageBox',
  ),
  readFileAsDataUrl: request<[path: string], IpcResult<{ dataUrl: string }>>('dialog:readFileAsDataUrl', { web: true }),
  readTextFile: request<
    [path: string],
    IpcResult<{ content: string; size: number; readBytes: number; truncated: boolean }>
  >(DialogIpc.ReadTextFile, { web: true }),
  statFile: request<[path: string], IpcResult<{ isFile: boolean; isDirectory: boolean }>>(DialogIpc.StatFile, {
    web: true,
  }),
  generateThumbnail: request<[path: string], IpcResult<{ dataUrl: string }>>('dialog:generateThumbnail'),
  saveInlineFile: request<
    [options: { dataBase64: string; fileName?: string; mimeType?: string; cwd?: string }],
    IpcResult<{ path: string }>
  >('dialog:saveInlineFile', { web: true }),
};

export const enterprise = {
  getConfig: request<[], unknown>('enterprise:getConfig', { web: 'null' }),
};

export const log = {
  fromRenderer: notice<[level: 'debug' | 'info' | 'warn' | 'error', tag: string, message: string]>('log:fromRenderer'),
  exportZip: request<[], IpcResult<{ path?: string; canceled?: boolean; missingEntries?: string[] }>>('log:exportZip'),
};

export const networkStatus = {
  send: notice<[status: 'online' | 'offline']>('networkStatus:send'),
};

export const shell = {
  openPath: request<[path: string], ShellOpenResult>(ShellIpc.OpenPath, { web: true }),
  showItemInFolder: request<[path: string], ShellOpenResult>(ShellIpc.ShowItemInFolder, { web: true }),
  openExternal: request<[url: string]>(ShellIpc.OpenExternal),
  openHtmlInBrowser: request<[html: string]>(ShellIpc.OpenHtmlInBrowser, { web: true }),
  getAppsForFile: request<[path: string], IpcResult<{ apps: ShellAppInfo[] }>>(ShellIpc.GetAppsForFile),
  getBrowserApps: request<[options?: { projectDirectory?: string }], IpcResult<{ apps: ShellAppInfo[] }>>(
    ShellIpc.GetBrowserApps,
  ),
  openPathWithApp: request<[path: string, appPath: string], ShellOpenResult>(ShellIpc.OpenPathWithApp),
  openUrlWithApp: request<[url: string, appPath: string], ShellOpenResult>(ShellIpc.OpenUrlWithApp),
};

export const store = {
  get: request<[key: string], unknown>('store:get', { web: true }),
  set: request<[key: string, value: unknown], void>('store:set'),
  remove: request<[key: string], void>('store:delete'),
  /** The only value that a browser may store. */
  agreeToPrivacy: request<[], void>('store:agreeToPrivacy', { web: true }),
};

export const theme = {
  updateTitleBar: notice<[colours: { bg: string; symbol: string; windowBg: string }]>('theme:updateTitleBar'),
};

export const windowFrame = {
  minimize: notice<[]>('window:minimize'),
  toggleMaximize: notice<[]>('window:toggleMaximize'),
  close: notice<[]>('window:close'),
  isMaximized: request<[], boolean>('window:isMaximized'),
  showSystemMenu: notice<[position: { x: number; y: number }]>('window:showSystemMenu'),
  onStateChanged: event<WindowState>('window:state-changed'),
};

export const dataMigration = {
  backup: request<[], IpcResult<{ canceled: boolean; path?: string; sizeBytes?: number }>>(DataMigrationIpc.Backup),
  restore: request<[], DataMigrationRestoreAnswer>(DataMigrationIpc.Restore),
  /** Returns each result once. */
  getLastRestoreResult: request<[], DataMigrationRestoreResult | undefined>(DataMigrationIpc.GetLastRestoreResult),
};

export const webConsole = {
  getStatus: request<[], WebConsoleStatus>(WebConsoleIpc.GetStatus),
  open: request<[], IpcResult<{ url: string }>>(WebConsoleIpc.Open),
  stop: request<[], WebConsoleStatus>(WebConsoleIpc.Stop),
};

/** Any event by its channel's name, for those that have no member of their own. */
export const rawEvents = {
  on: keyedEvent<unknown>(channel => channel),
};
