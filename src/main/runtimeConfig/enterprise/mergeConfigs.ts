import { isRecord } from '@shared/json';
import { type Fields, recordAt, valueAt } from './configPackage';

/** Lays the package over the configuration for the runtime. The package's values take precedence. */
export function mergeOpenClawConfigs(runtimeConfig: Fields, enterpriseConfig: Fields): Fields {
  // Channels need accounts that don't exist yet.
  const { channels: _, ...settings } = enterpriseConfig;
  const merged = deepMerge(runtimeConfig, settings);
  const paths = new Set([runtimeConfig, enterpriseConfig].flatMap(readPluginLoadPaths));
  const agents = mergeAgents(valueAt(runtimeConfig, 'agents', 'list'), valueAt(enterpriseConfig, 'agents', 'list'));
  return deepMerge(merged, {
    ...(agents && { agents: { list: agents } }),
    ...(paths.size > 0 && { plugins: { load: { paths: [...paths] } } }),
  });
}

function deepMerge(target: Fields, source: Fields): Fields {
  const merged = new Map(Object.entries(target));
  for (const [name, value] of Object.entries(source)) {
    const before = merged.get(name);
    merged.set(name, isRecord(before) && isRecord(value) ? deepMerge(before, value) : value);
  }
  return Object.fromEntries(merged);
}

function readPluginLoadPaths(config: Fields): string[] {
  const { paths } = recordAt(config, 'plugins', 'load');
  return Array.isArray(paths) ? paths.filter(path => typeof path === 'string' && path !== '') : [];
}

/** Merges agents by id. As a whole, the package's list would remove the user's own agents from the runtime. */
function mergeAgents(own: unknown, packaged: unknown): unknown[] | undefined {
  if (!Array.isArray(own) || !Array.isArray(packaged)) return undefined;
  const added = packaged.filter(isRecord);
  const known = new Set(own.map(agent => valueAt(agent, 'id')));
  const merged = own.map(agent => deepMerge(agent, added.find(({ id }) => id === agent.id) ?? {}));
  return [...merged, ...added.filter(({ id, enabled }) => !known.has(id) && enabled !== false)];
}
