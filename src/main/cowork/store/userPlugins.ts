/*
 * Keeps the user's plug-ins in `user_plugins`, one row for each id, and seals their configuration
 * with the store's protector. Rows become `CoworkUserPlugin` objects in `toPlugin`, which opens
 * the configuration through `openConfig`. Adding and configuring are separate steps:
 * `addUserPlugin` leaves `config` alone, and `setUserPluginConfig` only updates, so it has no
 * effect before the plug-in has been added.
 */
import { openAt } from '@main/storage';
import type { CoworkUserPlugin } from '@shared/cowork/records';
import { isRecord, parseJson } from '@shared/json';
import type { StoreContext } from './context';

type PluginConfig = Record<string, unknown>;

/**
 * `config` holds the sealed text and is null until a configuration has been set.
 */
interface PluginRow {
  plugin_id: string;
  source: CoworkUserPlugin['source'];
  spec: string;
  registry: string | null;
  version: string | null;
  enabled: number;
  installed_at: number;
  config: string | null;
}

export function listUserPlugins(store: StoreContext): CoworkUserPlugin[] {
  return store
    .getAll<PluginRow>('SELECT * FROM user_plugins ORDER BY installed_at, rowid')
    .map(row => toPlugin(store, row));
}

export function getUserPlugin(store: StoreContext, pluginId: string): CoworkUserPlugin | undefined {
  const row = findPlugin(store, pluginId);
  return row && toPlugin(store, row);
}

/** Adds or updates a plug-in. Its configuration stays. */
export function addUserPlugin(store: StoreContext, plugin: Omit<CoworkUserPlugin, 'config'>): void {
  // INSERT OR REPLACE would delete the old row and its configuration with it. The upsert
  // overwrites just the columns it lists, so a new column has to be added there as well.
  store.run(
    `INSERT INTO user_plugins (plugin_id, source, spec, registry, version, enabled, installed_at)
     VALUES (?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT(plugin_id) DO UPDATE SET
       source = excluded.source, spec = excluded.spec, registry = excluded.registry, version = excluded.version,
       enabled = excluded.enabled, installed_at = excluded.installed_at`,
    [
      plugin.pluginId,
      plugin.source,
      plugin.spec,
      plugin.registry || null,
      plugin.version || null,
      plugin.enabled ? 1 : 0,
      plugin.installedAt,
    ],
  );
}

export function removeUserPlugin(store: StoreContext, pluginId: string): void {
  store.run('DELETE FROM user_plugins WHERE plugin_id = ?', [pluginId]);
}

export function setUserPluginEnabled(store: StoreContext, pluginId: string, enabled: boolean): void {
  store.run('UPDATE user_plugins SET enabled = ? WHERE plugin_id = ?', [enabled ? 1 : 0, pluginId]);
}

export function getUserPluginConfig(store: StoreContext, pluginId: string): PluginConfig | undefined {
  const row = findPlugin(store, pluginId);
  return row && openConfig(store, row);
}

export function setUserPluginConfig(store: StoreContext, pluginId: string, config: PluginConfig): void {
  // Ignore an empty configuration if the stored one can't be decrypted, because then it was never shown to the user.
  const stored = findPlugin(store, pluginId)?.config;
  // If this gives a text, it is written back instead of the empty configuration. With the key
  // there is nothing to keep, and `{}` is sealed like any other value. A configuration with
  // entries replaces the stored one in either case.
  const kept = Object.keys(config).length === 0 ? store.protector.seal('', stored) : '';
  store.run('UPDATE user_plugins SET config = ? WHERE plugin_id = ?', [
    kept || store.protector.seal(JSON.stringify(config)),
    pluginId,
  ]);
}

function findPlugin(store: StoreContext, pluginId: string): PluginRow | undefined {
  return store.getOne<PluginRow>('SELECT * FROM user_plugins WHERE plugin_id = ?', [pluginId]);
}

function toPlugin(store: StoreContext, row: PluginRow): CoworkUserPlugin {
  return {
    pluginId: row.plugin_id,
    source: row.source,
    spec: row.spec,
    registry: row.registry || undefined,
    version: row.version || undefined,
    enabled: row.enabled === 1,
    installedAt: row.installed_at,
    config: openConfig(store, row),
  };
}

/**
 * Gives undefined if nothing is stored, if the text can't be opened, or if it holds something
 * other than an object. Callers can't tell these cases apart, but a stored `{}` does come back as
 * `{}`.
 */
function openConfig(store: StoreContext, { plugin_id, config }: PluginRow): PluginConfig | undefined {
  const text = config && openAt(store.protector, config, `user_plugins.config of ${plugin_id}`);
  const value = text ? parseJson(text) : undefined;
  return isRecord(value) ? value : undefined;
}
