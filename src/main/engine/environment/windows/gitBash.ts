/*
 * Searches a Windows machine for a git-bash and accepts one only after it has translated a Windows
 * path correctly. Candidates are gathered from a variable, the shipped folder, the usual folders,
 * the registry and the search path, then tried one after the other. The first that passes is
 * returned, so the order of the list is the order of preference. From a chosen bash, the folders
 * with its companion programs can then be derived.
 */
import path from 'node:path';
import { listUsualGitRoots } from '@main/ground/windowsGit';
import { truncateText } from '@shared/cowork/text';
import { errorText } from '@shared/errorText';
import { listGitInstallPathsFromRegistry } from './registry';
import { ask, type WindowsSystem } from './system';

const { dirname, join, normalize } = path.win32;

const LOOKUP_TIMEOUT_MS = 5_000;
const HEALTH_TIMEOUT_MS = 5_000;
/** A login shell also reads its profile. */
const LOGIN_HEALTH_TIMEOUT_MS = 15_000;
const DIAGNOSTIC_MAX_CHARS = 500;

interface Candidate {
  file: string;
  source: string;
}

/**
 * Returns a git-bash that works, or null. `shippedRoot` is the folder of the one that comes with the program. On a slow
 * machine the search takes half a minute.
 */
export async function resolveWindowsGitBashPath(system: WindowsSystem, shippedRoot: string): Promise<string | null> {
  const log = (level: 'INFO' | 'WARN', message: string) => system.log(level, 'resolveGitBash', message);
  const failures: string[] = [];
  for (const { file, source } of await listCandidates(system, shippedRoot)) {
    // Skipped without a record, so `failures` holds only files that exist but don't work. The last
    // message depends on this difference.
    if (!system.exists(file)) continue;
    const problem = await checkWindowsGitBashHealth(system, file);
    if (!problem) {
      log('INFO', `Selected git-bash (${source}): ${file}`);
      return file;
    }
    failures.push(`${file} [${source}] failed health check (${problem})`);
    log('WARN', failures.at(-1)!);
  }
  const found = failures.length > 0;
  log(
    'WARN',
    found
      ? `No healthy git-bash found. Failures: ${failures.join('; ')}`
      : 'No git-bash candidates found on this system',
  );
  return null;
}

async function listCandidates(system: WindowsSystem, shippedRoot: string): Promise<Candidate[]> {
  const { env } = system;
  const [registered, bashes, gits] = await Promise.all([
    listGitInstallPathsFromRegistry(system),
    listWindowsCommandPaths(system, 'bash'),
    listWindowsCommandPaths(system, 'git'),
  ]);
  // A git folder can hold bash in either place. `bin` is tried before `usr\bin`.
  const inRoot = (root: string, source: string): Candidate[] =>
    [join(root, 'bin', 'bash.exe'), join(root, 'usr', 'bin', 'bash.exe')].map(file => ({ file, source }));
  // The order decides which bash wins. For git, two levels are taken off: `C:\Git\cmd\git.exe`
  // leads to the root `C:\Git`, and so to `C:\Git\bin\bash.exe`.
  const candidates = [
    { file: normalizeWindowsPath(env.CLAUDE_CODE_GIT_BASH_PATH), source: 'env:CLAUDE_CODE_GIT_BASH_PATH' },
    ...inRoot(shippedRoot, 'bundled:resources/mingit'),
    ...listUsualGitRoots(env).flatMap(root => inRoot(root, 'installed:common-paths')),
    ...registered.flatMap(root => inRoot(root, `registry:${root}`)),
    ...bashes.filter(file => /\\bash\.exe$/i.test(file)).map(file => ({ file, source: 'path:where bash' })),
    ...gits.flatMap(git => inRoot(dirname(dirname(git)), `path:where git (${git})`)),
  ];
  // Windows ignores case in paths, so spellings that differ only in case are one candidate. The
  // first keeps its place and its source; the empty path of an unset variable is dropped.
  const known = new Set<string>();
  return candidates.filter(({ file }) => {
    if (!file || known.has(file.toLowerCase())) return false;
    known.add(file.toLowerCase());
    return true;
  });
}

async function listWindowsCommandPaths(system: WindowsSystem, command: string): Promise<string[]> {
  const output = await ask(system, 'where', [command], LOOKUP_TIMEOUT_MS);
  const files = output.split('\n').map(normalizeWindowsPath);
  return files.filter(file => file && system.exists(file));
}

function normalizeWindowsPath(value: string | undefined): string {
  // Trimming comes first, since it also removes the carriage return that `where` leaves at the end
  // of a line and that would hide the closing quote. `"C:/Git/bin/bash.exe"` becomes
  // `C:\Git\bin\bash.exe`.
  const text = value?.trim().replace(/^"(.*)"$/, '$1');
  return text ? normalize(text) : '';
}

/** Returns what is wrong with a bash, or null. That of the Linux subsystem, for example, does not know Windows' paths. */
export async function checkWindowsGitBashHealth({ env, run }: WindowsSystem, bash: string): Promise<string | null> {
  const options = {
    // Nothing else, because start-up scripts named in a variable could print something or fail.
    env: {
      PATH: env.PATH ?? '',
      SYSTEMROOT: env.SYSTEMROOT || env.SystemRoot || 'C:\\Windows',
      HOME: env.HOME || env.USERPROFILE || '',
    },
  };
  // Two levels of escaping: the string holds `"C:\\Windows"`, which bash reduces to `C:\Windows`
  // inside the double quotes.
  const command = 'cygpath -u "C:\\\\Windows"';
  try {
    // The plain shell is tried first because it is quicker. If it can't be started or exits with
    // another code than 0, the login shell gets a try, and only the result of that one is
    // reported.
    const quick = await run(bash, ['-c', command], { ...options, timeoutMs: HEALTH_TIMEOUT_MS }).catch(() => null);
    const { code, stdout, stderr } =
      quick?.code === 0 ? quick : await run(bash, ['-lc', command], { ...options, timeoutMs: LOGIN_HEALTH_TIMEOUT_MS });
    const [output, errors] = [stdout.trim(), stderr.trim()];
    const told = errors && `, stderr: ${truncateDiagnostic(errors)}`;
    if (code !== 0) return `exit ${code}${told}${output && `, stdout: ${truncateDiagnostic(output)}`}`;
    // Warnings can come first.
    const answer = output.split('\n').at(-1)!.trim();
    // Accepts a single letter as the first folder: `/c/Windows` passes, `/mnt/c/Windows` does not.
    if (/^\/[a-z]\//i.test(answer)) return null;
    return `unexpected cygpath output: ${truncateDiagnostic(output) || '(empty)'}${told}`;
  } catch (error) {
    return errorText(error);
  }
}

const truncateDiagnostic = (text: string) => truncateText(text, DIAGNOSTIC_MAX_CHARS);

/** Returns the folders with the programs that belong to a git-bash. */
export function getWindowsGitToolDirs(bashPath: string, exists: WindowsSystem['exists']): string[] {
  const bash = bashPath.replaceAll('/', '\\');
  const [, root] = /^(.*?)(?:\\usr)?\\bin\\bash\.exe$/i.exec(bash) ?? [];
  const folders = root ? ['cmd', 'mingw64\\bin', 'usr\\bin', 'bin'].map(name => join(root, name)) : [dirname(bash)];
  return folders.filter(exists);
}
