import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { errorText } from '@shared/errorText';
import {
  BUNDLED_PLUGIN_IDS,
  type McpServerConfig,
  OPENCLAW_MEMORY_CORE_PLUGIN_ID,
  type OpenClawConfig,
} from '@shared/runtime';
import { rememberSecrets } from '../log';
import { type RuntimePlugin, readPlugin } from './readPlugin';

/** Their code is part of the runtime. */
const KNOWN_PLUGIN_IDS = [...BUNDLED_PLUGIN_IDS, OPENCLAW_MEMORY_CORE_PLUGIN_ID];

/** Plug-ins that the runtime installs itself lie here, in its state directory. */
export const EXTENSIONS_DIR = 'extensions';

/**
 * Adds the tools and skills of the enabled plug-ins to the configuration, as if they were servers and skill directories
 * of the user. So the same bounds hold for them.
 */
export function withPlugins(config: OpenClawConfig, stateDir: string): { config: OpenClawConfig; notes: string[] } {
  const { load, allow, entries = {} } = config.plugins ?? {};
  const notes: string[] = [];
  const servers: Record<string, McpServerConfig> = {};
  const skillDirs: string[] = [];
  const taken = new Set<string>(KNOWN_PLUGIN_IDS);
  for (const directory of [...(load?.paths ?? []), join(stateDir, EXTENSIONS_DIR)].flatMap(subdirectories)) {
    const plugin = readOr(directory, notes);
    if (!plugin || taken.has(plugin.id)) continue;
    const { id, server, skills } = plugin;
    const entry = entries[id];
    if (!entry?.enabled || (allow?.length && !allow.includes(id))) continue;
    taken.add(id);
    if (skills) skillDirs.push(skills);
    if (!server) continue;
    rememberSecrets(textsIn(entry.config));
    const env = { OPENCLAW_PLUGIN_CONFIG: JSON.stringify(entry.config ?? {}) };
    servers[`plugin-${id}`] = { command: process.execPath, args: [server], env, cwd: directory };
  }
  const missing = Object.keys(entries).filter(id => entries[id]!.enabled && !taken.has(id));
  if (missing.length > 0) notes.push(`plug-ins without files: ${missing.join(', ')}`);
  if (Object.keys(servers).length + skillDirs.length === 0) return { config, notes };
  const { mcp, skills } = config;
  return {
    config: {
      ...config,
      mcp: { ...mcp, servers: { ...mcp?.servers, ...servers } },
      skills: { ...skills, load: { ...skills?.load, extraDirs: [...(skills?.load?.extraDirs ?? []), ...skillDirs] } },
    },
    notes,
  };
}

function subdirectories(path: string): string[] {
  try {
    const entries = readdirSync(path, { withFileTypes: true });
    // Names with a dot belong to installations that have not ended.
    return entries
      .filter(entry => entry.isDirectory() && !entry.name.startsWith('.'))
      .map(({ name }) => join(path, name));
  } catch {
    return [];
  }
}

function readOr(directory: string, notes: string[]): RuntimePlugin | undefined {
  try {
    return readPlugin(directory);
  } catch (error) {
    notes.push(`plug-in in ${directory} is off: ${errorText(error)}`);
    return undefined;
  }
}

function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return [value];
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsIn) : [];
}
