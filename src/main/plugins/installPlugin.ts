/*
 * Installs a plug-in into a staging directory and swaps it into the extensions directory once its
 * id is known and accepted. The source is packed or passed on as it is, the runtime's tool
 * installs it into a state directory inside the staging one, and the manifest found there supplies
 * the id. The store is told last, so a failure before the swap leaves neither a new plug-in nor a
 * record.
 */
import fs from 'node:fs';
import path from 'node:path';
import { exchangeDirectory } from '@main/ground/files';
import { runProgram } from '@main/ground/runProgram';
import { errorText } from '@shared/errorText';
import { isPluginId } from '@shared/plugins/pluginId';
import type { PluginInstallParams, PluginInstallResult } from '@shared/plugins/records';
import { getHiddenPluginIds } from './hiddenPlugins';
import { readManifest, readVersion, subdirectoriesOf } from './manifest';
import { packGitPlugin, packNpmPlugin } from './packSource';
import type { PluginDeps } from './types';

const INSTALL_TIMEOUT_MS = 5 * 60_000;

/**
 * Lets the agent runtime's own tool install a plug-in, beside everything that is in use, and then puts it into its
 * place. Never throws.
 */
export async function installPlugin(
  deps: PluginDeps,
  params: PluginInstallParams,
  onProgress: (text: string) => void,
): Promise<PluginInstallResult> {
  const { store, places } = deps;
  const extensions = places.extensions.findThirdPartyExtensionsDir();
  if (!extensions) return { ok: false, error: 'Extensions directory not found' };
  const entry = path.join(deps.findRuntimeRoot() ?? '', 'openclaw.mjs');
  if (!fs.existsSync(entry)) return { ok: false, error: `OpenClaw CLI not found at ${entry}` };

  // On the same disk as its place, so that a rename is enough at the end.
  const staging = fs.mkdtempSync(path.join(places.userData, 'crubelai-plugin-stage-'));
  // The staging directory exists from here on, so every way out, including the early returns, has
  // to pass the cleanup in finally.
  try {
    const env = await deps.getToolEnv();
    const spec = await fetchSource(deps, params, staging, env, onProgress);
    onProgress(`Installing plugin from ${spec}...\n`);
    // A fresh state directory keeps the tool away from the one in use, and whatever lies in its
    // extensions folder afterwards comes from this installation.
    const stateDir = path.join(staging, 'state');
    fs.mkdirSync(stateDir);
    // The registry is passed as a variable that npm reads like its --registry option. Without a
    // registry the spread adds nothing.
    const { code, stderr } = await runProgram(process.execPath, [entry, 'plugins', 'install', spec, '--force'], {
      cwd: stateDir,
      env: {
        ...env,
        OPENCLAW_STATE_DIR: stateDir,
        ...(params.registry && { npm_config_registry: params.registry }),
      },
      timeoutMs: INSTALL_TIMEOUT_MS,
      onOutput: onProgress,
    });
    if (code !== 0) return { ok: false, error: stderr.trim() || `Install exited with code ${code}` };

    // An empty list leaves this undefined, which the check below reports. If the tool created no
    // extensions folder at all, the call throws and the catch reports it.
    const [installed] = subdirectoriesOf(path.join(stateDir, 'extensions'));
    const pluginId = installed && readManifest(installed)?.id;
    // The id becomes a directory name further down, so it has to pass this check before any path
    // is built from it.
    if (!installed || !isPluginId(pluginId)) {
      return { ok: false, error: 'Plugin installed but could not determine plugin ID' };
    }
    // This can't be checked earlier, because the id comes from the manifest and not from the spec.
    if (getHiddenPluginIds(places).has(pluginId)) {
      return { ok: false, error: `The id "${pluginId}" belongs to a part of the program` };
    }
    onProgress(`Copying ${pluginId} to extensions directory...\n`);
    // The last path receives the version that was there before. recoverInterruptedInstalls looks
    // for it under the same name, so both have to change together.
    exchangeDirectory(installed, path.join(extensions, pluginId), path.join(staging, 'old'));
    onProgress('Done.\n');

    // The package's own version wins over the requested one, which for git can be a branch: with
    // 1.4.0 in package.json and main requested, 1.4.0 is recorded.
    const version = readVersion(path.join(extensions, pluginId)) ?? params.version;
    const { source, spec: wanted, registry } = params;
    // Records the spec as it was requested, not the path of the archive, because the update check
    // asks the registry for it later.
    store.addUserPlugin({ pluginId, source, spec: wanted, registry, version, enabled: true, installedAt: Date.now() });
    onProgress(`Plugin ${pluginId}@${version ?? 'unknown'} installed successfully.\n`);
    return { ok: true, pluginId, version };
  } catch (error) {
    return { ok: false, error: errorText(error) };
  } finally {
    // Not awaited, so the result doesn't wait for the disk. A directory that remains is removed by
    // recoverInterruptedInstalls.
    void fs.promises.rm(staging, { recursive: true, force: true }).catch(() => {});
  }
}

/** Returns what the runtime's tool is asked to install. */
async function fetchSource(
  deps: PluginDeps,
  params: PluginInstallParams,
  staging: string,
  env: Record<string, string>,
  onProgress: (text: string) => void,
): Promise<string> {
  const folder = path.join(staging, 'package');
  fs.mkdirSync(folder);
  const tools = { node: deps.node, env, onProgress };
  switch (params.source) {
    case 'npm':
      return packNpmPlugin(params, folder, tools);
    case 'git':
      return packGitPlugin(params, folder, tools);
    case 'clawhub':
      return `clawhub:${params.spec}`;
    case 'local':
      return params.spec;
    default:
      // Thrown inside the try of installPlugin, so the caller receives it as a failed result.
      throw new Error(`Unknown source: ${params.source}`);
  }
}
