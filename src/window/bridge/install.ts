import type { BridgeMember } from '@shared/bridge/define';
import { bridgeTable, type DesktopBridge } from '@shared/bridge/table';
import { makeMembers } from './members';

/** What carries the bridge to the main process. */
export interface BridgeLink {
  invoke(channel: string, ...args: unknown[]): Promise<any>;
  on(channel: string, callback: (payload: any) => void): () => void;
  pathForFile(file: File): Promise<string>;
  platform: string;
  arch: string;
  frameless: boolean;
}

declare global {
  interface Window {
    readonly desktopBridge: DesktopBridge;
  }
}

export default function installBridge(link: BridgeLink): void {
  // Configurable, because tests that share a window install one bridge after another.
  const value = makeBridge(link);
  Object.defineProperty(window, 'desktopBridge', { value, enumerable: true, configurable: true });
}

export function makeBridge(link: BridgeLink): DesktopBridge {
  const { dialog, ...members } = makeMembers(bridgeTable, member => makeMember(member, link));
  return Object.freeze({
    ...members,
    dialog: Object.freeze({ ...dialog, getPathForFile: (file: File) => link.pathForFile(file) }),
    platform: link.platform,
    arch: link.arch,
    frameless: link.frameless,
  }) as unknown as DesktopBridge;
}

function makeMember(member: BridgeMember, link: BridgeLink) {
  switch (member.kind) {
    case 'request': {
      const { channel, send, receive } = member;
      return async (...args: unknown[]) => {
        const answer = await link.invoke(channel, ...(send ? send(...args) : args));
        return receive ? receive(answer) : answer;
      };
    }
    case 'notice':
      return (...args: unknown[]) => {
        link.invoke(member.channel, ...args).catch(() => {}); // a one-way notice: no caller waits, so a failure has no effect
      };
    case 'event':
      return (callback: (payload: unknown) => void) => link.on(member.channel, callback);
    case 'keyedEvent':
      return (key: string, callback: (payload: unknown) => void) => link.on(member.channelOf(key), callback);
  }
}
