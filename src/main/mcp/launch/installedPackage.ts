import path from 'node:path';
import { readJsonFile } from '@main/ground/files';
import { isRecord } from '@shared/json';

const sanitizeForPath = (text: string) => text.replace(/[^A-Za-z0-9._-]+/g, '-').replace(/^-+|-+$/g, '') || 'mcp';

/** Each server has a directory of its own, because packages keep files beside their code. */
export const installDirOf = (root: string, serverId: string, packageName: string) =>
  path.join(root, `${sanitizeForPath(serverId)}-${sanitizeForPath(packageName)}`);

export interface InstalledPackage {
  /** The script that starts it. */
  entry: string;
  version: string;
}

/** Throws if the package is not there or has nothing to run. */
export function readInstalledPackage(installDir: string, packageName: string): InstalledPackage {
  const root = path.join(installDir, 'node_modules', ...packageName.split('/'));
  const manifest = readJsonFile(path.join(root, 'package.json'));
  if (!manifest) throw new Error(`Package "${packageName}" has no readable package.json.`);
  const entry = resolvePackageBin(manifest.bin, packageName);
  if (!entry) throw new Error(`Package "${packageName}" does not declare a runnable bin entry.`);
  return { entry: path.join(root, entry), version: String(manifest.version ?? 'unknown') };
}

/** Chooses the script that is named like the package, else the first. */
export function resolvePackageBin(bin: unknown, packageName: string): string | undefined {
  if (typeof bin === 'string') return bin.trim() ? bin : undefined;
  if (!isRecord(bin)) return undefined;
  const shortName = packageName.split('/').at(-1)!;
  const chosen = bin[shortName] ?? bin[packageName] ?? Object.values(bin)[0];
  return typeof chosen === 'string' ? chosen : undefined;
}
