import type { OwnCommand } from '../../app/ownCommand';
import { runTool } from '../run';
import { registerLinuxLinks } from './linux';
import { registerMacLinks } from './macos';
import { registerWindowsLinks } from './windows';

/** Lets the system open links with these schemes in the program. Changes nothing where it already does. */
export async function registerDeepLinks(own: OwnCommand, schemes: string[], userData: string): Promise<void> {
  // Links belong to the program with the usual user data. A link would reach this one only by chance.
  if (Object.keys(own.variables).length) return;
  if (process.platform === 'darwin') await registerMacLinks(own, schemes, runTool, userData);
  else if (process.platform === 'win32') await registerWindowsLinks(own, schemes, runTool);
  else await registerLinuxLinks(own, schemes, runTool);
}
