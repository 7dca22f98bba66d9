import type { OwnCommand } from '../../app/ownCommand';
import type { Shell } from '../../types';
import { runTool } from '../run';
import { linuxLoginItem } from './linux';
import { isOpenedByAgent, macLoginItem } from './macos';
import { windowsLoginItem } from './windows';

export type LoginItems = Pick<Shell['loginItem'], 'read' | 'write'>;

/** Starts the program when the user logs in. */
export function createLoginItem(own: () => OwnCommand, platform = process.platform): Shell['loginItem'] {
  const open = (): LoginItems => {
    if (platform === 'darwin') return macLoginItem(own(), runTool);
    return platform === 'win32' ? windowsLoginItem(own(), runTool) : linuxLoginItem(own());
  };
  return {
    wasOpenedAtLogin: isOpenedByAgent(process.argv),
    read: async () => open().read(),
    write: async change => open().write(change),
  };
}
