/*
 * Copies the file parts of a package, namely skills, the main agent's files and MCP servers, to
 * where the app keeps them, and counts its plug-ins. Parts that a package does not have are
 * skipped and count as done. The functions for skills and servers return whether everything was
 * stored, which lets the caller repeat an incomplete import at the next start. The agent's files
 * report nothing, because existing ones are passed over and the copying can run at every start.
 */
import fs from 'node:fs';
import path from 'node:path';
import { isDirectory } from '@main/ground/files';
import type { McpServers } from '@main/mcp';
import type { SkillManager } from '@main/skills';
import { hasText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import type { McpServerInput, McpTransportType } from '@shared/mcp/records';
import { readPackageFile } from './configPackage';
import type { MergeMode } from './versionImport';

/** Returns whether all skills were copied. */
export async function syncSkills(configPath: string, mode: MergeMode, skills: SkillManager): Promise<boolean> {
  const source = path.join(configPath, 'skills');
  if (!isDirectory(source)) {
    console.info('[Enterprise] no skills/ directory found, skipping skills sync');
    return true;
  }
  const { copied, isComplete } = await skills.importSkills(source, mode);
  console.info(`[Enterprise] synced ${copied.length} skill(s) (mode: ${mode})`);
  return isComplete;
}

/** Copies files for the main agent. Existing ones are only replaced by force. */
export function syncAgents(configPath: string, isForced: boolean, workspace: string): void {
  const source = path.join(configPath, 'agents');
  if (!isDirectory(source)) {
    console.info('[Enterprise] no agents/ directory found, skipping agents sync');
    return;
  }
  try {
    fs.mkdirSync(workspace, { recursive: true });
  } catch (error) {
    console.warn(`[Enterprise] failed to prepare agents workspace at ${workspace}, skipping agents sync:`, error);
    return;
  }
  let count = 0;
  for (const name of fs.readdirSync(source)) {
    const target = path.join(workspace, name);
    // Decides by the top-level name alone: an existing directory is skipped whole, even if the
    // package has further files in it.
    if (!isForced && fs.existsSync(target)) continue;
    try {
      copyWhole(path.join(source, name), target);
      count++;
    } catch (error) {
      console.warn(`[Enterprise] failed to copy agent file "${name}":`, error);
    }
  }
  console.info(`[Enterprise] synced ${count} agent file(s) to ${workspace}`);
}

/** A new file or directory appears complete: after a crash, the next start would take a part of it for the user's own. */
function copyWhole(source: string, target: string): void {
  const isNew = !fs.existsSync(target);
  // A new USER.md is first written as USER.md.importing. A forced replacement goes straight to the
  // target, and in a directory it leaves files that the package lacks.
  const destination = isNew ? `${target}.importing` : target;
  // Clears what an interrupted copy left, which would otherwise be mixed into a directory's new
  // content.
  if (isNew) fs.rmSync(destination, { recursive: true, force: true });
  // Follows links, so that the workspace gets the content and does not depend on the package
  // staying where it is.
  fs.cpSync(source, destination, { recursive: true, dereference: true });
  // Both names are in the same directory, so the rename is a single step on one file system.
  if (isNew) fs.renameSync(destination, target);
}

/** The runtime loads plug-ins from the paths in the package's own configuration. */
export function syncPlugins(configPath: string, mode: MergeMode): void {
  const source = path.join(configPath, 'plugins');
  if (!isDirectory(source)) {
    console.info('[Enterprise] no plugins/ directory found, skipping plugin sync');
    return;
  }
  // Nothing is copied here. The count is for the log, and loose files beside the plug-ins'
  // directories are left out of it.
  const count = fs.readdirSync(source, { withFileTypes: true }).filter(entry => entry.isDirectory()).length;
  console.info(`[Enterprise] registered ${count} plugin(s) from ${source} (mode: ${mode})`);
}

/** Returns whether all servers were stored. */
export function syncMcpServers(configPath: string, mode: MergeMode, servers: McpServers): boolean {
  // Throws on broken JSON. This has to come before the deletion below, or an unreadable list would
  // cost the user the existing servers.
  const entries = readPackageFile(configPath, 'mcp', 'servers.json');
  if (entries === undefined) {
    console.info('[Enterprise] no mcp/servers.json found, skipping MCP sync');
    return true;
  }
  if (!Array.isArray(entries)) {
    console.warn('[Enterprise] mcp/servers.json is not an array, skipping');
    return true;
  }
  const { store } = servers;
  // Overwriting removes every stored server, including those the user has added.
  if (mode === 'overwrite') for (const { id } of store.listServers()) store.deleteServer(id);
  let count = 0;
  let isComplete = true;
  for (const entry of entries) {
    // Skipped entries leave isComplete true, because they would be just as unusable at the next
    // start. Only a failure to store is worth a retry.
    if (!isRecord(entry) || !hasText(entry.name)) {
      console.warn('[Enterprise] MCP server entry missing name, skipping');
      continue;
    }
    const input = toServerInput(entry);
    if (!input) {
      console.warn(`[Enterprise] MCP server entry "${entry.name}" is malformed, skipping`);
      continue;
    }
    try {
      upsertByName(input, servers);
      count++;
    } catch (error) {
      isComplete = false;
      console.warn(`[Enterprise] failed to upsert MCP server "${entry.name}":`, error);
    }
  }
  console.info(`[Enterprise] synced ${count} MCP server(s) (mode: ${mode})`);
  return isComplete;
}

const TRANSPORTS: readonly unknown[] = ['stdio', 'sse', 'http'] satisfies McpTransportType[];
/**
 * Null is an object to typeof and so is refused, as are nested lists and records.
 */
const isPlain = (value: unknown) => ['string', 'number', 'boolean'].includes(typeof value);

/** Returns undefined for an entry that no server can be made of. */
function toServerInput(entry: Record<string, unknown>): McpServerInput | undefined {
  // The defaults stand in for undefined only. An explicit null stays and makes the entry unusable.
  const { name, description, transportType = 'stdio', command = '', args = [], env = {} } = entry;
  const isUsable =
    TRANSPORTS.includes(transportType) &&
    typeof command === 'string' &&
    Array.isArray(args) &&
    args.every(isPlain) &&
    isRecord(env) &&
    Object.values(env).every(isPlain);
  if (!isUsable) return undefined;
  // The name has been checked by the caller. Arguments become texts, so ['--port', 80] gives
  // ['--port', '80'].
  return {
    name: name as string,
    description: typeof description === 'string' ? description : '',
    transportType: transportType as McpTransportType,
    // Only what the entry has, because the rest of a known server stays.
    ...(entry.command !== undefined && { command }),
    ...(entry.args !== undefined && { args: args.map(String) }),
    ...(entry.env !== undefined && { env: env as Record<string, string> }),
  };
}

function upsertByName(input: McpServerInput, { store, launches }: McpServers): void {
  // Reads the stored servers afresh for each entry. If a name occurs twice in the package, the
  // second entry updates the server made by the first.
  const known = store.listServers().find(({ name }) => name === input.name);
  const server = known ? store.updateServer(known.id, input) : store.createServer(input);
  if (server?.enabled) launches.ensureResolved(server.id, 'enterprise-import');
}
