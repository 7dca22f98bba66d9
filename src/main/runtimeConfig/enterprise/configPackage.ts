import fs from 'node:fs';
import path from 'node:path';
import { isRecord, recordOf } from '@shared/json';

export const ENTERPRISE_CONFIG_DIR = 'enterprise-config';
const MANIFEST_FILE = 'manifest.json';
const OPENCLAW_FILE = 'openclaw.json';

export type Fields = Record<string, unknown>;

/** What an organisation says about its package. Stored as it is, with unknown fields. */
export interface EnterpriseConfigManifest extends Fields {
  name?: unknown;
  version?: unknown;
  autoAcceptPrivacy?: unknown;
  sync?: unknown;
}

/** Returns the directory of the organisation's package, or null if there is none. */
export function resolveEnterpriseConfigPath(userData: string): string | null {
  const directory = path.join(userData, ENTERPRISE_CONFIG_DIR);
  return fs.existsSync(path.join(directory, MANIFEST_FILE)) ? directory : null;
}

/** Returns undefined for a missing file. Throws if it can't be read. */
export function readPackageFile(configPath: string, ...names: string[]): unknown {
  const file = path.join(configPath, ...names);
  return fs.existsSync(file) ? JSON.parse(fs.readFileSync(file, 'utf8')) : undefined;
}

export function readManifest(configPath: string): EnterpriseConfigManifest {
  const manifest = readPackageFile(configPath, MANIFEST_FILE);
  if (!isRecord(manifest)) throw new Error(`${MANIFEST_FILE} contains no JSON object`);
  return manifest;
}

/** Returns the package's part of the runtime's configuration, or undefined if it has none. */
export function readEnterpriseOpenClawConfig(configPath: string): Fields | undefined {
  const config = readPackageFile(configPath, OPENCLAW_FILE);
  if (config !== undefined && !isRecord(config)) throw new Error(`${OPENCLAW_FILE} contains no JSON object`);
  return config;
}

/** Follows the names through records. Undefined where one is missing. */
export const valueAt = (value: unknown, ...names: string[]): unknown =>
  names.reduce((found, name) => (isRecord(found) && Object.hasOwn(found, name) ? found[name] : undefined), value);

export const recordAt = (value: unknown, ...names: string[]): Fields => recordOf(valueAt(value, ...names));
