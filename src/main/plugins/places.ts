/*
 * Finds the directories of plug-ins, edits their entries in the runtime's openclaw.json and cleans
 * up after installations that were cut off. Reading and removing entries share configPath and
 * entriesOf, so both see the same file in the same way. The recovery depends on the names that
 * installPlugin gives its staging directory and the old version inside.
 */
import fs from 'node:fs';
import path from 'node:path';
import { atomicWriteFile, isDirectory, readJsonFile } from '@main/ground/files';
import { isRecord } from '@shared/json';
import type { PluginPlaces } from './types';

/** Where plug-ins can lie, the user's own first. */
export function pluginDirectories({ extensions, stateDir }: PluginPlaces): string[] {
  const own = extensions.findThirdPartyExtensionsDir();
  // Drops a place that is unknown or doesn't exist, so callers can list the rest directly.
  return [own, path.join(stateDir, 'extensions')].filter(
    directory => directory !== null && isDirectory(directory),
  ) as string[];
}

const configPath = ({ stateDir }: PluginPlaces) => path.join(stateDir, 'openclaw.json');

type Entries = Record<string, { enabled?: unknown; config?: unknown }>;

/**
 * Returns the object inside the configuration, not a copy, and removeOpenClawConfigEntry depends
 * on that. If a part is missing, the result is a new empty object.
 */
const entriesOf = (config: Record<string, unknown> | null): Entries =>
  isRecord(config?.plugins) && isRecord(config.plugins.entries) ? (config.plugins.entries as Entries) : {};

/** Returns what the agent runtime's configuration says about plug-ins. */
export const readOpenClawConfigEntries = (places: PluginPlaces) => entriesOf(readJsonFile(configPath(places)));

/** Otherwise the next configuration would contain the plug-in again. */
export function removeOpenClawConfigEntry(places: PluginPlaces, pluginId: string): void {
  const config = readJsonFile(configPath(places));
  const entries = entriesOf(config);
  // Also ends the call when there is no configuration, so a null is never written. Unlike the in
  // operator, hasOwn doesn't find inherited names such as constructor.
  if (!Object.hasOwn(entries, pluginId)) return;
  delete entries[pluginId];
  atomicWriteFile(configPath(places), JSON.stringify(config, null, 2));
}

/**
 * Node repeats the removal after errors such as EBUSY, which occur while another process still
 * holds a file.
 */
const REMOVAL = { recursive: true, force: true, maxRetries: 3, retryDelay: 500 } as const;

export const removeDirectory = (directory: string) => fs.promises.rm(directory, REMOVAL);

/** Puts back what an update had moved away when the program was ended, and removes the rest. */
export function recoverInterruptedInstalls({ userData, extensions }: PluginPlaces): void {
  const own = extensions.findThirdPartyExtensionsDir();
  for (const name of fs.readdirSync(userData)) {
    if (!name.startsWith('crubelai-plugin-stage-')) continue;
    const staging = path.join(userData, name);
    const old = path.join(staging, 'old');
    const id = readJsonFile(path.join(old, 'openclaw.plugin.json'))?.id;
    // Only an empty place is filled again. If the new version had already arrived there, the old
    // one is removed with the staging directory.
    if (own && typeof id === 'string' && !fs.existsSync(path.join(own, id))) {
      console.log(`[PluginManager] restoring ${id} after an interrupted update`);
      // Has to happen before the removal below, which would delete the old version too.
      fs.renameSync(old, path.join(own, id));
    }
    void removeDirectory(staging).catch(() => {});
  }
}
