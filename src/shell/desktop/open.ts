import { existsSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { type Outcome, runTool, startTool } from './run';

/** Opens a path or an address with the user's default program. */
function openWithSystem(target: string): Promise<Outcome> {
  if (process.platform === 'darwin') return startTool('open', [target]);
  if (process.platform === 'win32') return startTool('rundll32', ['url.dll,FileProtocolHandler', target]);
  return startTool('xdg-open', [target]);
}

export async function openExternal(url: string): Promise<void> {
  // A parsed address starts with its scheme, so no tool mistakes it for an option.
  const outcome = await openWithSystem(new URL(url).href);
  if (!outcome.ok) throw new Error(`The address could not be opened: ${outcome.reason}`);
}

/** Returns an empty text, or the reason for a failure. */
export async function openPath(path: string): Promise<string> {
  const absolute = resolve(path);
  if (!existsSync(absolute)) return `${absolute} does not exist.`;
  const outcome = await openWithSystem(absolute);
  return outcome.ok ? '' : outcome.reason;
}

/** Opens the path's folder and selects the path if the file manager supports it. */
export async function reveal(path: string): Promise<void> {
  const absolute = resolve(path);
  if (!existsSync(absolute)) throw new Error(`${absolute} does not exist.`);
  const outcome = await showInFolder(absolute);
  if (!outcome.ok) throw new Error(`The folder of ${absolute} could not be shown: ${outcome.reason}`);
}

async function showInFolder(path: string): Promise<Outcome> {
  if (process.platform === 'darwin') return runTool('open', ['-R', path]);
  // Explorer exits with code 1 even if it worked.
  if (process.platform === 'win32') return startTool('explorer.exe', [`/select,${path}`]).then(() => shown);
  const selected = await runTool('gdbus', [
    'call',
    '--session',
    '--dest=org.freedesktop.FileManager1',
    '--object-path=/org/freedesktop/FileManager1',
    '--method=org.freedesktop.FileManager1.ShowItems',
    `['${pathToFileURL(path).href.replaceAll("'", '%27')}']`,
    '',
  ]);
  return selected.ok ? selected : openWithSystem(dirname(path));
}

const shown: Outcome = { ok: true, output: '' };
