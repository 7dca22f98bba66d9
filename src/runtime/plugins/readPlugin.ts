import { readFileSync, realpathSync } from 'node:fs';
import { join, sep } from 'node:path';
import { isRecord, parseJson } from '@shared/json';
import { isPluginId, PLUGIN_MANIFEST } from '@shared/plugins/pluginId';

/** A plug-in in its directory. Its code never runs inside the gateway. */
export interface RuntimePlugin {
  id: string;
  directory: string;
  /** A script that speaks MCP over stdio. */
  server?: string;
  /** A directory with skills directly in it. */
  skills?: string;
}

/** Throws an error that says what is wrong with the plug-in. */
export function readPlugin(directory: string): RuntimePlugin {
  const manifest = parseJson(readManifest(directory));
  if (!isRecord(manifest)) throw new Error(`${PLUGIN_MANIFEST} is not valid JSON`);
  const { id, server, skills } = manifest;
  if (!isPluginId(id)) throw new Error(`the id in ${PLUGIN_MANIFEST} is missing or cannot be used`);
  return { id, directory, server: inside(directory, 'server', server), skills: inside(directory, 'skills', skills) };
}

function readManifest(directory: string): string {
  try {
    return readFileSync(join(directory, PLUGIN_MANIFEST), 'utf8');
  } catch {
    throw new Error(`it has no ${PLUGIN_MANIFEST}`);
  }
}

function inside(directory: string, member: string, name: unknown): string | undefined {
  if (name === undefined) return undefined;
  if (typeof name !== 'string' || !name) throw new Error(`"${member}" in ${PLUGIN_MANIFEST} is not a path`);
  let path: string;
  try {
    path = realpathSync(join(directory, name));
  } catch {
    throw new Error(`"${member}" names ${name}, which does not exist`);
  }
  if (!path.startsWith(realpathSync(directory) + sep)) throw new Error(`"${member}" leads out of the plug-in`);
  return path;
}
