/*
 * Looks up the latest version of installed npm and ClawHub plug-ins and compares it with the
 * recorded one. The lookups run side by side, one through the npm program and the other over HTTP.
 * Both throw when they get no answer, and checkPluginUpdates turns that into a result with an
 * error text, so each checked plug-in has exactly one result.
 */
import { fetchSecurely } from '@main/ground/fetchSecurely';
import { runProgram } from '@main/ground/runProgram';
import type { CoworkUserPlugin } from '@shared/cowork/records';
import { errorText } from '@shared/errorText';
import { isRecord, parseJson } from '@shared/json';
import { describeNpmFailure } from '@shared/npmFailure';
import type { PluginUpdateInfo } from '@shared/plugins/records';
import type { PluginDeps } from './types';

/**
 * Limits a single npm run or a single request, not the whole check.
 */
const TIMEOUT_MS = 30_000;

/** Asks the registries for newer versions. A failure only concerns its own plug-in. */
export function checkPluginUpdates(deps: PluginDeps, pluginIds: string[] = []): Promise<PluginUpdateInfo[]> {
  // An empty list of ids stands for all plug-ins. Those from other sources, such as git or a local
  // folder, get no result.
  const checked = deps.store
    .listUserPlugins()
    .filter(({ source }) => source === 'npm' || source === 'clawhub')
    .filter(({ pluginId }) => pluginIds.length === 0 || pluginIds.includes(pluginId));
  return Promise.all(
    checked.map(async (plugin): Promise<PluginUpdateInfo> => {
      const { pluginId, source, version = null } = plugin;
      const known = { pluginId, currentVersion: version };
      try {
        const latestVersion = await (source === 'npm' ? latestOnNpm(deps, plugin) : latestOnClawHub(deps, plugin));
        // The versions are compared as plain texts, without any order between them.
        return { ...known, latestVersion, hasUpdate: latestVersion !== version };
      } catch (error) {
        return { ...known, latestVersion: null, hasUpdate: false, error: errorText(error) };
      }
    }),
  );
}

async function latestOnNpm({ node, getToolEnv }: PluginDeps, { spec, registry }: CoworkUserPlugin): Promise<string> {
  const { command, baseArgs } = node.resolveNodePackageCliCommand('npm');
  // The two dashes end the options, so a spec that begins with a dash is still read as a package.
  const args = [...baseArgs, 'view', ...(registry ? [`--registry=${registry}`] : []), '--json', '--', spec, 'version'];
  const options = { env: await getToolEnv(), timeoutMs: TIMEOUT_MS };
  const { code, stdout, stderr } = await runProgram(command, args, options);
  if (code !== 0) throw new Error(`npm view failed: ${describeNpmFailure(stderr) || `exit code ${code}`}`);
  // The output can be one JSON string or an array. Both become a flat list whose first item
  // counts, so "1.2.0" and ["1.2.0"] give the same version.
  const [version] = [parseJson(stdout)].flat();
  return typeof version === 'string' ? version : stdout.trim().replaceAll('"', '');
}

async function latestOnClawHub({ fetch, clawHubUrl }: PluginDeps, { spec }: CoworkUserPlugin): Promise<string> {
  const url = `${clawHubUrl()}/api/v1/packages/${encodeURIComponent(spec)}`;
  const answer = await fetchSecurely(fetch, url, { signal: AbortSignal.timeout(TIMEOUT_MS) });
  if (answer.status !== 200) throw new Error(`ClawHub API returned HTTP ${answer.status}`);
  const found = ((await answer.json()) as { package?: Record<string, unknown> }).package ?? {};
  // The tag is consulted only if latestVersion is null or missing; an empty latestVersion ends in
  // the error below.
  const latest = found.latestVersion ?? (isRecord(found.tags) ? found.tags.latest : undefined);
  if (typeof latest !== 'string' || !latest) throw new Error(`No latest version found for ClawHub package "${spec}"`);
  return latest;
}
