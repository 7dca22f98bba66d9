/*
 * Reads the search path and git's install folders from the Windows registry by running `reg query`
 * and picking the values out of its text. Both lookups query their keys at the same time, but
 * results keep the order of the key lists.
 */
import { mergeWindowsPath } from './searchPath';
import { ask, type WindowsSystem } from './system';

/**
 * The machine's key stands before the user's, and the merged path keeps that order.
 */
const PATH_KEYS = ['HKLM\\SYSTEM\\CurrentControlSet\\Control\\Session Manager\\Environment', 'HKCU\\Environment'];
const GIT_KEYS = [
  'HKCU\\Software\\GitForWindows',
  'HKLM\\Software\\GitForWindows',
  'HKLM\\Software\\WOW6432Node\\GitForWindows',
];
const PATH_TIMEOUT_MS = 8_000;
const GIT_TIMEOUT_MS = 5_000;

type Runner = Pick<WindowsSystem, 'run'>;

/** Returns the search path that new programs get, that of the machine first. Null if it can't be read. */
export async function resolveWindowsRegistryPath(system: Pick<WindowsSystem, 'run' | 'log'>): Promise<string | null> {
  const values = await Promise.all(PATH_KEYS.map(key => readValues(system, key, 'Path', PATH_TIMEOUT_MS)));
  const merged = mergeWindowsPath(...values.map(([value]) => value));
  if (!merged) return null;
  const message = `Resolved ${merged.split(';').length} PATH entries from Windows registry`;
  system.log('INFO', 'resolveWindowsRegistryPath', message);
  return merged;
}

/** Returns the folders into which git was installed. */
export async function listGitInstallPathsFromRegistry(system: Runner): Promise<string[]> {
  const values = await Promise.all(GIT_KEYS.map(key => readValues(system, key, 'InstallPath', GIT_TIMEOUT_MS)));
  return [...new Set(values.flat())];
}

async function readValues(system: Runner, key: string, name: string, timeoutMs: number): Promise<string[]> {
  const output = await ask(system, 'reg', ['query', key, '/v', name], timeoutMs);
  // Matches lines such as `    Path    REG_EXPAND_SZ    C:\Tools;C:\Git\cmd` and captures
  // everything after the type, including spaces within folder names. Case is ignored, so `PATH` is
  // found as well.
  const lines = output.matchAll(new RegExp(`^[ \\t]*${name}[ \\t]+REG_\\w+[ \\t]+(.*)$`, 'gim'));
  return [...lines].map(([, value]) => value!.trim()).filter(Boolean);
}
