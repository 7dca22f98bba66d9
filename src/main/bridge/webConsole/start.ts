import fs from 'node:fs';
import path from 'node:path';
import type { Main } from '@main/app/types';
import { developmentUrl } from '@main/ground/development';
import { webConsole } from '@shared/app/bridge';
import { errorText } from '@shared/errorText';
import { t } from '../texts';
import { checkAddress, checkPath } from './calls';
import { hideSecrets, screenParams } from './secrets';
import type { WebConsoleServer } from './server';

export interface WebConsoleNeighbours {
  /** Where new tasks begin. Such a folder is created with its first task. */
  getHomeFolders(): string[];
  /** Where the tasks work that there are. */
  getTaskFolders(): string[];
  /** Undefined if there is no account service. */
  getAccountServiceUrl(): string | undefined;
}

/** Shows the program in the user's own browser. The server is loaded when it is first opened. */
export function startWebConsole(main: Main, neighbours: WebConsoleNeighbours) {
  const { shell, bridge, onStop } = main;
  const uploadsRoot = path.join(shell.app.paths.userData, 'web-workspaces');
  let server: Promise<WebConsoleServer> | undefined;

  const getWorkspaceRoots = () => {
    const named = (folders: string[]) => folders.filter(folder => folder.trim()).map(folder => path.resolve(folder));
    const taskFolders = named(neighbours.getTaskFolders()).filter(isDirectory);
    return [...new Set([uploadsRoot, ...named(neighbours.getHomeFolders()), ...taskFolders])];
  };

  async function invokeRpc(method: string, params: unknown[]): Promise<unknown> {
    if (method === 'api.fetch') checkAddress(params[0], neighbours.getAccountServiceUrl(), !!developmentUrl());
    const checked = screenParams(method, checkPath(method, params, getWorkspaceRoots));
    // What a handler shows to its sender appears on the desktop.
    const window = main.mainWindow.current ?? shell.windows.all().find(({ destroyed }) => !destroyed);
    if (!window) throw new Error(t('windowNotReady'));
    return hideSecrets(method, await bridge.invokeRpc(method, checked, { sender: window.page }));
  }

  async function createServer(): Promise<WebConsoleServer> {
    const { WebConsoleServer } = await import('./server');
    const staticRoot = path.join(shell.app.paths.app, 'dist/window');
    const created = new WebConsoleServer({ staticRoot, uploadsRoot, invokeRpc, getWorkspaceRoots });
    bridge.setWebConsoleEventPublisher(created.publish);
    return created;
  }

  async function openWebConsole() {
    try {
      server ??= createServer();
      const running = await server;
      await running.start();
      const url = running.createPairingUrl();
      await shell.desktop.openExternal(url);
      return { success: true as const, url };
    } catch (error) {
      const message = errorText(error);
      // It may name the link, which lets any browser in.
      console.error(`[WebConsole] 打开失败：${message.replace(/#pair=[\w-]+/g, '#[redacted]')}`);
      return { success: false as const, error: message };
    }
  }

  const getStatus = async () => (await server)?.getStatus() ?? { running: false, clients: 0 };
  const stop = async () => {
    await (await server)?.stop();
    return getStatus();
  };
  onStop('webConsole', stop);
  bridge.answer(webConsole.getStatus, getStatus);
  bridge.answer(webConsole.open, openWebConsole);
  bridge.answer(webConsole.stop, stop);
  return { openWebConsole, invokeRpc };
}

const isDirectory = (folder: string) => !!fs.statSync(folder, { throwIfNoEntry: false })?.isDirectory();
