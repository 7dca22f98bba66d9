/*
 * Keeps three things in step: the user's list in the store, the plug-in directories on disk and
 * the entries in the runtime's configuration. Listing starts from the store and adds what the
 * manifests say, while detection goes the other way, from disk and configuration to whatever the
 * store lacks. Installs and uninstalls pass through one queue, and an update joins it through the
 * install. Reading, detecting and syncing do not wait for that queue.
 */
import fs from 'node:fs';
import path from 'node:path';
import { errorText } from '@shared/errorText';
import { isRecord } from '@shared/json';
import type { PluginDone } from '@shared/plugins/bridge';
import { isPluginId } from '@shared/plugins/pluginId';
import type {
  PluginConfigSchema,
  PluginInstallParams,
  PluginInstallResult,
  PluginListItem,
} from '@shared/plugins/records';
import { getHiddenPluginIds } from './hiddenPlugins';
import { installPlugin } from './installPlugin';
import { configSchemaOf, readManifest, readVersion, subdirectoriesOf } from './manifest';
import { pluginDirectories, readOpenClawConfigEntries, removeDirectory, removeOpenClawConfigEntry } from './places';
import type { PluginDeps } from './types';

type OnProgress = (text: string) => void;

/** The user's plug-ins of the agent runtime. It takes changes in with its next configuration. */
export class PluginManager {
  /**
   * The end of the chain of work. It never rejects, so a failed install does not block the next
   * one.
   */
  private queue: Promise<unknown> = Promise.resolve();

  constructor(readonly deps: PluginDeps) {}

  listPlugins(): PluginListItem[] {
    const { store, places, getProblem } = this.deps;
    const hidden = getHiddenPluginIds(places);
    return store
      .listUserPlugins()
      .filter(({ pluginId }) => !hidden.has(pluginId))
      .map(({ pluginId, source, enabled, version }) => {
        // Takes the first directory whose manifest can be read, so one without a manifest does not
        // hide another further on. With none at all the plug-in is still listed, but without
        // description and settings.
        const directory = this.directoriesOf(pluginId).find(readManifest);
        const manifest = directory && readManifest(directory);
        return {
          pluginId,
          source,
          enabled,
          version: version ?? (directory && readVersion(directory)),
          description: (manifest && (manifest.description || manifest.name)) || undefined,
          hasConfig: !!manifest && !!configSchemaOf(manifest),
          canUninstall: true,
          problem: enabled ? getProblem(pluginId) : undefined,
        };
      });
  }

  /** One after the other, because two could write the same plug-in. */
  installPlugin(params: PluginInstallParams, onProgress: OnProgress): Promise<PluginInstallResult> {
    // The inner name is the imported function, not this method.
    return this.inTurn(() => installPlugin(this.deps, params, onProgress));
  }

  /** Installs the newest version. A plug-in that is off stays off. */
  async updatePlugin(pluginId: string, onProgress: OnProgress): Promise<PluginInstallResult> {
    // This method must not be wrapped in inTurn itself: it would hold the queue while waiting for
    // the install queued behind it, and neither would ever finish.
    const { store } = this.deps;
    const plugin = store.getUserPlugin(pluginId);
    if (!plugin) return { ok: false, error: `Plugin "${pluginId}" not found` };
    const { source, spec, registry, enabled } = plugin;
    if (source !== 'npm' && source !== 'clawhub') {
      return { ok: false, error: `Update not supported for source "${source}"` };
    }
    // The spec is passed on as it was recorded, without the recorded version.
    const result = await this.installPlugin({ source, spec, registry }, onProgress);
    // Uses the state read before the install, which is why enabled is taken from the record first.
    if (result.ok && !enabled) store.setUserPluginEnabled(pluginId, false);
    return result;
  }

  uninstallPlugin(pluginId: string): Promise<PluginDone> {
    return this.inTurn(async () => {
      const { store, places } = this.deps;
      // Has to come before the paths are joined, since an id such as '../own' would lead out of
      // the plug-in's own directory.
      if (!isPluginId(pluginId)) return { ok: false, error: `"${pluginId}" is not the id of a plug-in` };
      const [own, ofRuntime] = [
        places.extensions.findThirdPartyExtensionsDir(),
        path.join(places.stateDir, 'extensions'),
      ];
      if (!own) return { ok: false, error: 'Extensions directory not found' };
      try {
        // If this fails, the store and the configuration are still untouched, so the plug-in stays
        // in the list and can be uninstalled again.
        await removeDirectory(path.join(own, pluginId));
      } catch (error) {
        return { ok: false, error: `Failed to remove plugin directory: ${errorText(error)}` };
      }
      // The runtime's copy is secondary: an error here does not stop the uninstall.
      await removeDirectory(path.join(ofRuntime, pluginId)).catch(() => {});
      store.removeUserPlugin(pluginId);
      // An entry left behind would make findUnlisted report the plug-in as new, because it also
      // reads ids from the configuration.
      removeOpenClawConfigEntry(places, pluginId);
      return { ok: true };
    });
  }

  /** Returns undefined for a plug-in without settings. */
  getPluginConfigSchema(pluginId: string): PluginConfigSchema | undefined {
    // Goes on past a manifest without a schema, so a later directory can still supply one.
    for (const directory of this.directoriesOf(pluginId)) {
      const manifest = readManifest(directory);
      const schema = manifest && configSchemaOf(manifest);
      if (schema) return schema;
    }
    return undefined;
  }

  /** Returns the ids of plug-ins that are in the runtime, but not in the user's list. */
  detectPluginsFromOpenClaw(): string[] {
    return this.findUnlisted().map(({ pluginId }) => pluginId);
  }

  /** Adds them to the list, with the settings that they have. */
  syncPluginsFromOpenClaw(): string[] {
    const { store, places } = this.deps;
    const entries = readOpenClawConfigEntries(places);
    const found = this.findUnlisted();
    for (const { pluginId, version } of found) {
      // A plug-in found only on disk has no entry. Its enabled is then undefined, which counts as
      // on below; only an explicit false turns it off.
      const { enabled, config } = entries[pluginId] ?? {};
      const plugin = { pluginId, source: 'openclaw', spec: pluginId, version, installedAt: Date.now() } as const;
      store.addUserPlugin({ ...plugin, enabled: enabled !== false });
      const kept = withoutPlaceholders(config);
      // Settings made up of placeholders alone end as an empty record and are not stored.
      if (isRecord(kept) && Object.keys(kept).length > 0) store.setUserPluginConfig(pluginId, kept);
    }
    const ids = found.map(({ pluginId }) => pluginId);
    if (ids.length) console.log(`[PluginManager] synced ${ids.length} plugin(s) from OpenClaw: ${ids.join(', ')}`);
    return ids;
  }

  private findUnlisted(): { pluginId: string; version?: string }[] {
    const { store, places } = this.deps;
    // Starts with the hidden and the listed ids and then also collects those already returned, so
    // a plug-in found in two places appears once.
    const passedOver = new Set([
      ...getHiddenPluginIds(places),
      ...store.listUserPlugins().map(({ pluginId }) => pluginId),
    ]);
    const onDisk = pluginDirectories(places).flatMap(root => {
      // Caught for each root separately, so one unreadable directory does not hide the plug-ins of
      // the others.
      try {
        return subdirectoriesOf(root).map(directory => {
          const id = readManifest(directory)?.id;
          // A missing or invalid id in the manifest falls back to the name of the directory.
          return { pluginId: isPluginId(id) ? id : path.basename(directory), version: readVersion(directory) };
        });
      } catch (error) {
        console.warn(`[PluginManager] readdir error for ${root}:`, error);
        return [];
      }
    });
    const configured = Object.keys(readOpenClawConfigEntries(places)).map(pluginId => ({
      pluginId,
      version: undefined,
    }));
    // Entries from disk come first, so when an id is also configured, the one that knows its
    // version is kept.
    return [...onDisk, ...configured].filter(({ pluginId }) => {
      const isNew = !passedOver.has(pluginId);
      passedOver.add(pluginId);
      return isNew;
    });
  }

  /**
   * Returns only directories that exist, in the order of the roots. An invalid id gives an empty
   * list and never becomes part of a path.
   */
  private directoriesOf(pluginId: string): string[] {
    if (!isPluginId(pluginId)) return [];
    return pluginDirectories(this.deps.places)
      .map(root => path.join(root, pluginId))
      .filter(directory => fs.existsSync(directory));
  }

  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    // The caller gets the result or error of its own work, while the queue keeps a version with
    // the error swallowed. If A fails while B waits, A's caller sees the failure and B still runs.
    const turn = this.queue.then(work);
    this.queue = turn.catch(() => {});
    return turn;
  }
}

/** The plug-in would get such a text as it stands, not the secret that it stood for. */
function withoutPlaceholders(value: unknown): unknown {
  // One placeholder anywhere drops the whole text: 'Bearer ${TOKEN}' goes, whereas '${token}'
  // stays because only capitals, digits and underscores match.
  if (typeof value === 'string') return /\$\{[A-Z0-9_]+\}/.test(value) ? undefined : value;
  if (Array.isArray(value)) return value.map(withoutPlaceholders).filter(item => item !== undefined);
  if (!isRecord(value)) return value;
  // Works down through nested records, and one that loses all its fields stays as an empty record:
  // { auth: { key: '${A}' } } becomes { auth: {} }.
  const kept = Object.entries(value).map(([name, inner]) => [name, withoutPlaceholders(inner)]);
  return Object.fromEntries(kept.filter(([, inner]) => inner !== undefined));
}
