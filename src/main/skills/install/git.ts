import path from 'node:path';
import { listUsualGitRoots } from '@main/ground/windowsGit';
import { parseUrl, safeDecode } from '@shared/url';

const GITHUB = 'https://github.com';

export interface GitSkillSource {
  repoUrl: string;
  /** A folder or file in the repository. */
  sourceSubpath?: string;
  /** A branch, tag or commit. */
  ref?: string;
  repoNameHint?: string;
}

export interface GithubRepoSource {
  owner: string;
  repo: string;
}

const isGithub = (url: URL) => /^(www\.)?github\.com$/i.test(url.hostname);
const withoutGit = (name: string) => name.replace(/\.git$/i, '');
const piecesOf = (url: URL) => url.pathname.split('/').filter(Boolean);

/** Returns undefined for a text that can't be the address of a repository. */
export function normalizeGitSource(text: string): GitSkillSource | undefined {
  const folder = parseGithubTreeOrBlobUrl(text);
  if (folder) return folder;
  if (/^[\w.-]+\/[\w.-]+$/.test(text)) return { repoUrl: `${GITHUB}/${text}.git` };
  return /^(https?:\/\/|git@)|\.git$/.test(text) ? { repoUrl: text } : undefined;
}

/** Reads the address of a folder or file on the website. */
export function parseGithubTreeOrBlobUrl(text: string): GitSkillSource | undefined {
  const url = parseUrl(text);
  if (!url || !isGithub(url)) return undefined;
  const [owner, repository = '', mode = '', encodedRef = '', ...rest] = piecesOf(url);
  const repo = withoutGit(repository);
  const sourceSubpath = normalizeGithubSubpath(rest.join('/'));
  const ref = decodeUrlPart(encodedRef);
  if (!owner || !repo || !/^(tree|blob)$/.test(mode) || !ref || !sourceSubpath) return undefined;
  return { repoUrl: `${GITHUB}/${owner}/${repo}.git`, sourceSubpath, ref, repoNameHint: repo };
}

/** Returns undefined for an empty path, and for one that could lead out of the repository. */
export function normalizeGithubSubpath(text: string): string | undefined {
  const pieces = text.trim().split('/').filter(Boolean).map(safeDecode);
  return pieces.length && !pieces.some(piece => piece === '.' || piece === '..') ? pieces.join('/') : undefined;
}

/** Reads the address of a repository on GitHub, which can be fetched without git. */
export function parseGithubRepoSource(text: string): GithubRepoSource | undefined {
  const ssh = /^git@github\.com:([^/]+)\/([^/]+?)(?:\.git)?\/?$/i.exec(text.trim());
  if (ssh) return { owner: ssh[1]!, repo: ssh[2]! };
  const url = parseUrl(text.trim());
  if (!url || !isGithub(url)) return undefined;
  const [owner, repo] = withoutGit(url.pathname).split('/').filter(Boolean);
  return owner && repo ? { owner, repo } : undefined;
}

/** Returns the last part of the address. */
export const deriveRepoName = (repoUrl: string) => withoutGit(repoUrl.replace(/\/+$/, '').split(/[/:]/).at(-1)!);

/** Returns undefined for an invalid escape. */
function decodeUrlPart(text: string): string | undefined {
  try {
    return decodeURIComponent(text);
  } catch {
    return undefined;
  }
}

interface GitSearch {
  env: Record<string, string>;
  exists(file: string): boolean;
  /** Where the system itself finds git. */
  onPath: string[];
  /** The folder of the git that comes with the program. */
  shipped: string;
}

/** Finds git on Windows, where it is often installed without being on the search path. */
export function resolveWindowsGitExecutable({ env, exists, onPath, shipped }: GitSearch): string | undefined {
  const { join } = path.win32;
  const installed = listUsualGitRoots(env).flatMap(root => [
    join(root, 'cmd', 'git.exe'),
    join(root, 'bin', 'git.exe'),
  ]);
  const own = ['cmd', 'bin', 'mingw64\\bin', 'usr\\bin'].map(folder => join(shipped, folder, 'git.exe'));
  return [...installed, ...onPath.filter(file => /git\.exe$/i.test(file)), ...own].find(exists);
}

/** Git needs its other programs on the search path. */
export function gitFolders(executable: string, exists: (file: string) => boolean): string[] {
  const { dirname, join } = path.win32;
  const folder = dirname(executable);
  const root = dirname(folder);
  const others = ['cmd', 'bin', 'mingw64\\bin', 'usr\\bin'].map(name => join(root, name));
  return [folder, ...others].filter(exists);
}
