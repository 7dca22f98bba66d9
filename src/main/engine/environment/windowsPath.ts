import type { RunCommand } from '@main/ground/runCommand';

type Env = Record<string, string>;

const REGISTRY_KEYS = ['HKLM\\SYSTEM\\CurrentControlSet\\Control\\Session Manager\\Environment', 'HKCU\\Environment'];
const TIMEOUT_MS = 5_000;

const split = (list: string | null | undefined) => (list ?? '').split(';').filter(entry => entry.trim());
/** Windows does not distinguish these forms of a directory. */
const formOf = (entry: string) =>
  entry
    .trim()
    .toLowerCase()
    .replace(/[\\/]+$/, '');

/**
 * Gives the search path the name that everything here uses. Windows ignores the case of names, but a program that
 * starts another one can pass on several.
 */
export function normalizePathKey(env: Env): void {
  const names = Object.keys(env).filter(name => name.toLowerCase() === 'path');
  if (names.length === 1 && names[0] === 'PATH') return;
  const entries = new Map<string, string>();
  for (const entry of names.flatMap(name => split(env[name]))) {
    if (!entries.has(formOf(entry))) entries.set(formOf(entry), entry.trim());
  }
  for (const name of names) delete env[name];
  env.PATH = [...entries.values()].join(';');
}

/** Adds what was installed after the user logged in, and where Node.js usually lies. Existing entries stay first. */
export function addInstalledPaths(env: Env, registryPath: string | null): void {
  const usual = [
    'C:\\Program Files\\nodejs',
    'C:\\Program Files (x86)\\nodejs',
    `${env.APPDATA ?? ''}\\npm`,
    `${env.LOCALAPPDATA ?? ''}\\Programs\\nodejs`,
  ];
  const entries = split(env.PATH);
  const known = new Set(entries.map(formOf));
  for (const entry of [...split(registryPath), ...usual]) {
    if (known.has(formOf(entry))) continue;
    known.add(formOf(entry));
    entries.push(entry);
  }
  env.PATH = entries.join(';');
}

/** Returns the search path that new programs get, that of the machine first. Null if it can't be read. */
export async function resolveWindowsRegistryPath(run: RunCommand): Promise<string | null> {
  const outputs = await Promise.all(
    REGISTRY_KEYS.map(key => run('reg', ['query', key, '/v', 'Path'], { timeoutMs: TIMEOUT_MS }).catch(() => '')),
  );
  const values = outputs.map(output => /Path\s+REG_(?:EXPAND_)?SZ\s+(.*)/i.exec(output)?.[1]?.trim());
  return values.filter(Boolean).join(';') || null;
}
