/*
 * Produces a .tgz archive of a plug-in by running npm, and git first if the source is a
 * repository. Both ways end in pack, which takes a package name or the cloned directory alike. The
 * folder has to exist and be free of other archives, because the result is found by its extension.
 * Failures are thrown with a readable message and left to the caller.
 */
import fs from 'node:fs';
import path from 'node:path';
import type { NodeRuntime } from '@main/ground/nodeRuntime';
import { type ProgramOptions, runProgram } from '@main/ground/runProgram';
import { describeNpmFailure } from '@shared/npmFailure';
import type { PluginInstallParams } from '@shared/plugins/records';

const PACK_TIMEOUT_MS = 3 * 60_000;
const CLONE_TIMEOUT_MS = 5 * 60_000;

export interface PackTools {
  node: Pick<NodeRuntime, 'resolveNodePackageCliCommand'>;
  env: Record<string, string>;
  onProgress(text: string): void;
}

/** Fetches a package from the registry and returns the archive. */
export async function packNpmPlugin(
  { spec, version, registry }: PluginInstallParams,
  folder: string,
  tools: PackTools,
): Promise<string> {
  const wanted = version ? `${spec}@${version}` : spec;
  tools.onProgress(`Packing ${wanted} from npm...\n`);
  return pack(wanted, folder, tools, registry);
}

/** Clones a repository and returns the archive that its package would have. */
export async function packGitPlugin(
  { spec, version }: PluginInstallParams,
  folder: string,
  tools: PackTools,
): Promise<string> {
  tools.onProgress(`Cloning ${spec}...\n`);
  const source = path.join(folder, 'source');
  // Git accepts a branch or a tag here, but not the hash of a commit.
  const branch = version ? [`--branch=${version}`] : [];
  // With this variable set to 0, git fails at once when a repository wants a login, instead of
  // waiting at a terminal prompt.
  const options = { cwd: folder, env: { ...tools.env, GIT_TERMINAL_PROMPT: '0' }, timeoutMs: CLONE_TIMEOUT_MS };
  // What follows the two dashes is never taken for an option.
  await run('git clone', 'git', ['clone', '--depth', '1', ...branch, '--', spec, source], {
    ...options,
    onOutput: tools.onProgress,
  });
  return pack(source, folder, tools);
}

async function pack(spec: string, folder: string, tools: PackTools, registry?: string): Promise<string> {
  const { command, baseArgs } = tools.node.resolveNodePackageCliCommand('npm');
  const options = registry ? [`--registry=${registry}`] : [];
  // The empty values override whatever tools.env contains for these two npm settings.
  await run(`npm pack ${spec}`, command, [...baseArgs, 'pack', ...options, '--pack-destination', folder, '--', spec], {
    cwd: folder,
    env: { ...tools.env, npm_config_prefer_offline: '', npm_config_prefer_online: '' },
    timeoutMs: PACK_TIMEOUT_MS,
    onOutput: tools.onProgress,
  });
  // The name is taken from the disk, so it needn't be read from npm's output. A clone lies in the
  // same folder as source, which this search passes over.
  const archive = fs.readdirSync(folder).find(name => name.endsWith('.tgz'));
  if (!archive) throw new Error(`npm pack ${spec} produced no package`);
  return path.join(folder, archive);
}

async function run(what: string, program: string, args: string[], options: ProgramOptions): Promise<void> {
  const { code, stderr } = await runProgram(program, args, options);
  // If no explanation can be drawn from stderr, the code has to do, as in "git clone failed: exit
  // code 128".
  if (code !== 0) throw new Error(`${what} failed: ${describeNpmFailure(stderr) || `exit code ${code}`}`);
}
