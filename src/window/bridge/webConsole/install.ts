import type { WebConsoleCapabilities } from '@shared/app/webConsole';
import type { BridgeMember } from '@shared/bridge/define';
import { bridgeTable, type DesktopBridge } from '@shared/bridge/table';
import { makeMembers } from '../members';
import { ANSWERED_HERE, type InlineFile, saveInlineFile } from './answeredHere';
import { offerFolders } from './offerFolders';
import { WebConsoleTransport } from './transport';

declare global {
  interface Window {
    __VORLO_CODE_WEB__?: boolean;
    __VORLO_CODE_WEB_CAPABILITIES__?: WebConsoleCapabilities;
  }
}

/** Connects a browser's page to the program, and gives it the bridge that the desktop window has. */
export async function installWebBridge(): Promise<void> {
  const transport = new WebConsoleTransport();
  const capabilities = await transport.initialize();
  window.__VORLO_CODE_WEB__ = true;
  window.__VORLO_CODE_WEB_CAPABILITIES__ = capabilities;
  const value = makeWebBridge(transport, capabilities);
  Object.defineProperty(window, 'desktopBridge', { value, enumerable: true });
  await offerFolders().catch(error => console.warn('[WebConsole] the folders of the tasks are not known:', error));
  // The browser would leave the page for a file that is dropped beside the composer.
  for (const type of ['dragover', 'drop']) addEventListener(type, event => event.preventDefault());
}

type Transport = Pick<WebConsoleTransport, 'invoke' | 'subscribe'>;

export function makeWebBridge(transport: Transport, capabilities: WebConsoleCapabilities): DesktopBridge {
  const { dialog, ...members } = makeMembers(bridgeTable, (member, path) => makeMember(member, path, transport));
  return Object.freeze({
    ...members,
    dialog: Object.freeze({
      ...dialog,
      saveInlineFile: (file: InlineFile) => saveInlineFile(file, dialog.saveInlineFile),
    }),
    platform: 'web',
    arch: 'browser',
    frameless: false,
    capabilities,
  }) as unknown as DesktopBridge;
}

function makeMember(member: BridgeMember, path: string, transport: Transport) {
  const answer = ANSWERED_HERE[path];
  if (answer) return answer;
  switch (member.kind) {
    case 'request':
      return (...args: unknown[]) => transport.invoke(path, args);
    case 'notice':
      return () => {}; // all of them concern the window's frame or what only the desktop has
    case 'event':
      return (callback: (payload: unknown) => void) => transport.subscribe(member.channel, callback);
    case 'keyedEvent':
      return (key: string, callback: (payload: unknown) => void) =>
        transport.subscribe(member.channelOf(key), callback);
  }
}
