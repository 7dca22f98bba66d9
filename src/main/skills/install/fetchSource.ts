/*
 * Turns a text from the user into a folder on disk in which skills can be searched. fetchSource
 * tries the kinds of source from the most specific to the most general, and the first match
 * decides. Archives, whether local, from a web address or from GitHub, all pass through
 * unpackArchive, which leaves the unpacking to the worker. Repositories on GitHub are tried as an
 * archive first and cloned with git if that fails. Whatever is downloaded lands below the given
 * folder, which the caller has to provide.
 */
import fs from 'node:fs';
import path from 'node:path';
import type { Fetch } from '@main/ground/fetchSecurely';
import { SKILL_FILE_NAME } from '@shared/skills/folders';
import { parseUrl, safeDecode } from '@shared/url';
import { t } from '../texts';
import type { SkillWorker } from '../worker/skillWorker';
import { downloadFile } from './downloadFile';
import {
  deriveRepoName,
  type GithubRepoSource,
  type GitSkillSource,
  normalizeGitSource,
  parseGithubRepoSource,
} from './git';
import {
  downloadClawhubSkill,
  downloadNpmPackage,
  isNpmPackageSpec,
  type PackageCommand,
  packageNameOf,
  parseClawhubUrl,
} from './packages';
import { normalizeFolderName, resolveWithin } from './paths';
import { runTool } from './runTool';

export interface SourceTools {
  fetch: Fetch;
  worker: SkillWorker;
  /** Returns the environment of npm, git and skill scripts. */
  buildSkillEnv(): Promise<Record<string, string>>;
  findGit(env: Record<string, string>): Promise<{ command: string; env: Record<string, string> }>;
  resolveNodePackageCliCommand(name: 'npm' | 'npx'): PackageCommand;
  getClawHubUrl(): string;
}

/** What was fetched. */
export interface FetchedSource {
  /** Where the skills are searched. */
  root: string;
  /** Links may lead to everything in here. */
  boundary: string;
  /** Names a skill that lies in the root itself, where the folder's name is only that of the download. */
  name: string;
}

/** Fetches skills from wherever the text says, into an empty folder. Local folders are read where they are. */
export async function fetchSource(source: string, folder: string, tools: SourceTools): Promise<FetchedSource> {
  // Only absolute paths are looked up on disk. A relative "tools/pdf" goes on to the checks below,
  // where it can be read as a repository on GitHub.
  if (path.isAbsolute(source) && fs.existsSync(source)) return openLocalSource(source, folder, tools);

  const clawHubName = parseClawhubUrl(source, tools.getClawHubUrl());
  if (clawHubName) {
    const name = path.posix.basename(clawHubName);
    const root = path.join(folder, 'clawhub');
    await downloadClawhubSkill(clawHubName, root, await packageTools(tools));
    return { root, boundary: root, name };
  }
  if (isRemoteZipUrl(source)) return downloadZipUrl(source, folder, tools);
  if (isNpmPackageSpec(source)) {
    const root = await downloadNpmPackage(source, folder, await packageTools(tools));
    return { root, boundary: root, name: packageNameOf(source) };
  }
  const git = normalizeGitSource(source);
  if (git) return fetchGitSource(git, folder, tools);
  throw new Error(t('skillErrUnknownSource'));
}

/**
 * Called inside the branches that need it, so that other sources don't wait for the environment or
 * look for npm.
 */
const packageTools = async (tools: SourceTools) => ({
  npm: tools.resolveNodePackageCliCommand('npm'),
  npx: tools.resolveNodePackageCliCommand('npx'),
  env: await tools.buildSkillEnv(),
  worker: tools.worker,
});

async function openLocalSource(source: string, folder: string, tools: SourceTools): Promise<FetchedSource> {
  // A local directory is returned as it is, without a copy. Whoever works on the result must not
  // change it, because it belongs to the user.
  if (fs.statSync(source).isDirectory()) return { root: source, boundary: source, name: path.basename(source) };
  if (!/\.zip$/i.test(source)) throw new Error(t('skillErrUnknownSource'));
  return unpackArchive(source, path.join(folder, 'archive'), path.basename(source), tools);
}

export function isRemoteZipUrl(text: string): boolean {
  const url = parseUrl(text);
  return !!url && /^https?:$/.test(url.protocol) && /\.zip$/i.test(url.pathname);
}

async function downloadZipUrl(address: string, folder: string, tools: SourceTools): Promise<FetchedSource> {
  const file = path.join(folder, 'remote-skill.zip');
  const { fetch } = tools;
  const refused = ({ status, statusText }: Response) => `Download failed (${status} ${statusText})`;
  await downloadFile(address, file, { fetch, refused });
  const unpacked = await unpackArchive(file, path.join(folder, 'remote-skill'), nameInUrl(address), tools);
  // The file in ".../ann/tools/archive/refs/heads/main.zip" is named after the branch. The skill
  // would be called "main", so the name of the repository, "tools", replaces it.
  const github = /\/archive\//.test(address) && parseGithubRepoSource(address);
  return github ? { ...unpacked, name: github.repo } : unpacked;
}

/**
 * Turns ".../report%20maker.zip" into "report maker.zip". The ending is removed later, in
 * unpackArchive.
 */
function nameInUrl(address: string): string {
  const name = path.posix.basename(new URL(address).pathname);
  return safeDecode(name);
}

async function unpackArchive(
  archive: string,
  folder: string,
  archiveName: string,
  { worker }: SourceTools,
): Promise<FetchedSource> {
  fs.mkdirSync(folder, { recursive: true });
  await worker.run('unpackZip', [archive, folder]);
  const root = findTop(folder);
  // Files at the top of the archive leave only the archive's own name to go by. A single folder
  // inside gives a better one.
  return { root, boundary: root, name: root === folder ? archiveName.replace(/\.zip$/i, '') : path.basename(root) };
}

/** Most archives contain a single folder with everything else in it. */
function findTop(folder: string): string {
  // Checked before the folders are counted. A skill with its file at the top and one folder "lib"
  // would otherwise be taken for the content of "lib".
  if (fs.existsSync(path.join(folder, SKILL_FILE_NAME))) return folder;
  const folders = fs.readdirSync(folder, { withFileTypes: true }).filter(entry => entry.isDirectory());
  return folders.length === 1 ? path.join(folder, folders[0]!.name) : folder;
}

async function fetchGitSource(source: GitSkillSource, folder: string, tools: SourceTools): Promise<FetchedSource> {
  const { repoUrl, ref, sourceSubpath } = source;
  // The name also becomes the folder of the clone, so it is normalized before it is used in a
  // path.
  const name = normalizeFolderName(source.repoNameHint ?? deriveRepoName(repoUrl));
  const github = parseGithubRepoSource(repoUrl);
  // An archive needs no git and no history. Private repositories have none.
  const archive = github && (await downloadGithubArchive(github, folder, ref, tools).catch(() => undefined));
  // Any failure of the archive, even a broken zip, ends here as undefined and leads to the clone.
  // The user then sees git's error and not that of the download.
  const boundary = archive ?? (await cloneRepository(repoUrl, ref, path.join(folder, name), tools));
  if (!sourceSubpath) return { root: boundary, boundary, name };

  // The boundary stays the whole repository even if only a folder of it is wanted, so links in
  // that folder may lead to its siblings.
  const target = resolveWithin(boundary, sourceSubpath);
  if (!fs.existsSync(target)) throw new Error(`Path "${sourceSubpath}" not found`);
  // The address of a SKILL.md on the website means the folder around it.
  const root = path.basename(target) === SKILL_FILE_NAME ? path.dirname(target) : target;
  return { root, boundary, name: root === boundary ? name : path.basename(root) };
}

async function cloneRepository(repoUrl: string, ref: string | undefined, target: string, tools: SourceTools) {
  const { command, env } = await tools.findGit(await tools.buildSkillEnv());
  // Neither a branch nor an address can become another option.
  const args = ['clone', '--depth', '1', ...(ref ? [`--branch=${ref}`] : []), '--', repoUrl, target];
  // Git would otherwise wait for a name and password that nobody can type. This way a private
  // repository fails at once.
  await runTool(command, args, { env: { ...env, GIT_TERMINAL_PROMPT: '0' } });
  return target;
}

async function downloadGithubArchive(
  { owner, repo }: GithubRepoSource,
  folder: string,
  ref: string | undefined,
  tools: SourceTools,
): Promise<string> {
  // A branch may contain a slash. "feature/a" becomes "feature%2Fa" and stays one piece of the
  // address.
  const encodedRef = ref && encodeURIComponent(ref);
  const archives = `https://github.com/${owner}/${repo}/archive`;
  // The text doesn't tell whether it is a branch, a tag or a commit, so they are tried in this
  // order. Without a ref only the address of the API remains, which returns the default branch.
  const candidates = encodedRef
    ? ['refs/heads/', 'refs/tags/', ''].map(kind => ({ url: `${archives}/${kind}${encodedRef}.zip`, headers: {} }))
    : [];
  candidates.push({
    url: `https://api.github.com/repos/${owner}/${repo}/zipball${encodedRef ? `/${encodedRef}` : ''}`,
    headers: { accept: 'application/vnd.github+json', 'x-github-api-version': '2022-11-28' },
  });
  const file = path.join(folder, 'github-archive.zip');
  const unpacked = path.join(folder, 'github-archive');
  const refused = ({ status, statusText }: Response) => `Archive download failed (${status} ${statusText})`;
  let reason: unknown;
  for (const { url, headers } of candidates) {
    try {
      await downloadFile(url, file, { fetch: tools.fetch, headers, refused });
      return (await unpackArchive(file, unpacked, repo, tools)).root;
    } catch (error) {
      reason = error;
      // A failed attempt may leave half of its files. Without the removal they would mix with
      // those of the next candidate, which is unpacked into the same folder.
      await tools.worker.run('remove', [unpacked]);
    }
  }
  // There is at least one candidate, so a reason is set by now. It is the error of the last one.
  throw reason;
}
