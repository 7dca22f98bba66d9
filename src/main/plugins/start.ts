/*
 * Builds the plug-in manager from the parts of the running program and registers its requests on
 * the bridge. Interrupted installs are recovered first, then the manager is created, and the
 * handlers come last. From then on the work is driven by requests.
 */
import type { Main } from '@main/app/types';
import type { NodeRuntime } from '@main/ground/nodeRuntime';
import { getClawHubUrl } from '@main/skills';
import type { LocalizedText } from '@shared/localizedText';
import { recoverInterruptedInstalls } from './places';
import { PluginManager } from './pluginManager';
import { type PluginRequestDeps, registerPluginHandlers } from './requests';
import type { PluginPlaces, UserPluginStore } from './types';

/**
 * Names just the members used here, so the engine can be replaced by something much smaller.
 */
interface PluginNeighbours {
  getCoworkStore(): UserPluginStore;
  engine: Pick<PluginRequestDeps, 'syncOpenClawConfig'> & {
    extensions: PluginPlaces['extensions'];
    node: NodeRuntime;
    environment: { getNodeToolEnv(): Promise<Record<string, string>> };
    mcpServers: { getFailure(key: string): LocalizedText | undefined };
    getOpenClawEngineManager(): { getStateDir(): string; resolveRuntimeMetadata(): { root: string | null } };
  };
}

export function startPlugins({ shell, bridge }: Main, { engine, getCoworkStore }: PluginNeighbours): void {
  const { app, userData } = shell.app.paths;
  const { extensions, node, environment, mcpServers } = engine;
  const manager = engine.getOpenClawEngineManager();
  const places = { app, userData, stateDir: manager.getStateDir(), extensions };
  // Has to be called before the handlers exist, while no install of this run can have begun.
  recoverInterruptedInstalls(places);
  const plugins = new PluginManager({
    store: getCoworkStore(),
    places,
    // Asked on each call and not stored, so a runtime root that changes after the start is
    // noticed. It may be null.
    findRuntimeRoot: () => manager.resolveRuntimeMetadata().root,
    node,
    getToolEnv: () => environment.getNodeToolEnv(),
    fetch: shell.net.fetch,
    clawHubUrl: getClawHubUrl,
    // Failures are kept under a prefixed key: the plug-in found is looked up as plugin-found.
    getProblem: pluginId => mcpServers.getFailure(`plugin-${pluginId}`),
  });
  registerPluginHandlers({ bridge, plugins, syncOpenClawConfig: options => engine.syncOpenClawConfig(options) });
}
