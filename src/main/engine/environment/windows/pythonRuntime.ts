/*
 * Keeps a private, writable copy of the bundled Python and puts it on the search path of commands.
 * Making it ready first repairs the path file of an existing copy, then checks it, and copies the
 * bundled folder only if something is still missing. Pip is a separate, later step that works on
 * the finished copy and lets Python install it. Failures are returned as results with a text, and
 * the checks look at the files on disk each time, as no state is kept in memory.
 */
import fs from 'node:fs';
import path from 'node:path';
import { exchangeDirectory, findFirstExisting, isDirectory } from '@main/ground/files';
import { runProgram } from '@main/ground/runProgram';
import { errorText } from '@shared/errorText';
import type { ProgramPlace } from '../../installation/runtimeDirectory';
import { mergeWindowsPath } from './searchPath';

const PYTHON_RUNTIME_DIR_NAME = 'python-win';
const PYTHON_RUNTIME_STATE_FILE = 'runtime.json';
/**
 * A copy without one of these is replaced. The order also counts when an interpreter is chosen for
 * installing pip.
 */
const REQUIRED_FILES = ['python.exe', 'python3.exe'];
const PIP_EXECUTABLE_CANDIDATES = ['pip.exe', 'pip3.exe', 'pip.cmd', 'pip3.cmd', 'pip', 'pip3'];
const PIP_MODULE = path.join('Lib', 'site-packages', 'pip');
const COMMAND_TIMEOUT_MS = 60_000;

const SITE_PACKAGES = 'Lib\\site-packages';
const IMPORT_SITE = 'import site';
/**
 * Accepts both slashes and any case, so `lib/site-packages` counts as present and isn't added a
 * second time.
 */
const isSitePackages = (line: string) => /^lib[\\/]site-packages$/i.test(line.trim());

export type PythonResult = { success: true } | { success: false; error: string };

/**
 * The Python that comes with the program on Windows. A copy in the user's data takes what pip installs. Nothing here
 * throws.
 */
export class PythonRuntime {
  constructor(private readonly place: ProgramPlace) {}

  getUserPythonRoot(): string {
    return path.join(this.place.userData, 'runtimes', PYTHON_RUNTIME_DIR_NAME);
  }

  /**
   * The first folder that exists wins. When packaged, the resources come before the application
   * folder; otherwise a `resources` folder is looked for in the application folder and then in the
   * working directory.
   */
  getBundledPythonRoot(): string | null {
    const { packaged, app, resources } = this.place;
    const folders = packaged ? [resources, app] : [path.join(app, 'resources'), path.join(process.cwd(), 'resources')];
    return folders.map(folder => path.join(folder, PYTHON_RUNTIME_DIR_NAME)).find(isDirectory) ?? null;
  }

  /**
   * Changes the given object and returns it. The user's copy comes before the bundled one, which
   * serves alone as long as there is no copy. Only the folders' existence is checked here, not
   * whether Python in them is sound.
   */
  appendPythonRuntimeToEnv(env: Record<string, string>): Record<string, string> {
    const roots = [this.getUserPythonRoot(), this.getBundledPythonRoot()].filter(root => root && isDirectory(root));
    if (!roots[0]) return env;
    env.PATH = mergeWindowsPath(...roots.flatMap(root => commandFolders(root!)), env.PATH);
    env.CRUBELAI_PYTHON_ROOT = roots[0];
    return env;
  }

  /** Copies Python into the user's data if there is no sound copy. */
  async ensurePythonRuntimeReady(): Promise<PythonResult> {
    try {
      const root = this.getUserPythonRoot();
      // Has to come before the check. Otherwise a copy with nothing but a changed path file would
      // be replaced, and the packages installed in it would be lost.
      if (isDirectory(root)) repairKnownPaths(root);
      if (findMissing(root).length === 0) {
        writeState(root, 'existing-user-runtime');
        warnWithoutPip(root, 'User runtime is ready without full pip support; pip commands may fail.');
        console.log('[python-runtime] User runtime already healthy');
        return { success: true };
      }
      // Awaited here so that a failed copy ends in the `catch` below instead of rejecting the
      // caller's promise.
      return await this.copyBundled(root);
    } catch (error) {
      console.error('[python-runtime] Failed to ensure runtime ready:', errorText(error));
      return { success: false, error: errorText(error) };
    }
  }

  /** Makes sure that pip works in the user's copy, which has to be ready. */
  async ensurePythonPipReady(): Promise<PythonResult> {
    try {
      const root = this.getUserPythonRoot();
      if (hasPipSupport(root)) return { success: true };
      const problem = await tryBootstrapPip(root);
      // A successful command is not enough; the files are looked at again.
      if (problem === null && hasPipSupport(root)) {
        console.log('[python-runtime] ensurepip successfully restored pip in user runtime');
        return { success: true };
      }
      return fail(`pip is unavailable in bundled runtime${problem ? ` (${problem})` : ''}`);
    } catch (error) {
      console.error('[python-runtime] Failed to ensure pip ready:', errorText(error));
      return { success: false, error: errorText(error) };
    }
  }

  private async copyBundled(root: string): Promise<PythonResult> {
    const bundled = this.getBundledPythonRoot();
    if (!bundled) return fail('Bundled python runtime not found in application resources.');
    const missing = listMissingFiles(bundled);
    // Checks only the programs. An unsuitable path file is no obstacle, because it is repaired in
    // the copy.
    if (missing.length > 0) return fail(`Bundled python runtime is unhealthy (missing: ${missing.join(', ')})`);

    console.log(`[python-runtime] Sync runtime to userData: ${root}`);
    // Copied beside its place, so that an interrupted copy is never taken for a whole one.
    const [fresh, old] = [`${root}.new`, `${root}.old`];
    // Removes what an interrupted run has left, since copying into an existing folder would mix
    // old files with new ones.
    await remove(fresh, old);
    try {
      // Links are replaced by what they point to, so the copy doesn't depend on the application
      // folder.
      await fs.promises.cp(bundled, fresh, { recursive: true, dereference: true });
      repairKnownPaths(fresh);
      const missingInCopy = findMissing(fresh);
      if (missingInCopy.length > 0) {
        return fail(`Synced python runtime is unhealthy (missing: ${missingInCopy.join(', ')})`);
      }
      // Written before the exchange, so the copy already has its state file when it reaches its
      // final place.
      writeState(fresh, bundled);
      exchangeDirectory(fresh, root, old);
    } finally {
      // Also runs after the early return above and after an error, so no half-made copy stays
      // behind.
      await remove(fresh, old);
    }
    warnWithoutPip(root, 'Synced runtime does not include full pip support; pip commands may fail.');
    console.log('[python-runtime] Runtime sync complete');
    return { success: true };
  }
}

const commandFolders = (root: string) => [root, path.join(root, 'Scripts')];

async function remove(...directories: string[]): Promise<void> {
  for (const directory of directories) await fs.promises.rm(directory, { recursive: true, force: true });
}

function fail(error: string): PythonResult {
  console.error(`[python-runtime] ${error}`);
  return { success: false, error };
}

function warnWithoutPip(root: string, warning: string): void {
  if (!hasPipSupport(root)) console.warn(`[python-runtime] ${warning}`);
}

/**
 * Needs one launcher and one module file. `Scripts/pip.exe` without `Lib/site-packages/pip` is not
 * enough, nor the other way round.
 */
function hasPipSupport(root: string): boolean {
  const executables = PIP_EXECUTABLE_CANDIDATES.map(name => path.join(root, 'Scripts', name));
  const modules = ['__main__.py', '__init__.py'].map(name => path.join(root, PIP_MODULE, name));
  return Boolean(findFirstExisting(executables) && findFirstExisting(modules));
}

const listMissingFiles = (root: string) => REQUIRED_FILES.filter(name => !fs.existsSync(path.join(root, name)));

/** The file in which a Python without an installer lists the folders that it knows. */
const findPathFile = (root: string) => fs.readdirSync(root).find(name => name.endsWith('._pth'));

/** Returns what keeps a copy from working. */
function findMissing(root: string): string[] {
  const missing = listMissingFiles(root);
  // The folder is tested first because listing one that doesn't exist throws. For such a root,
  // both programs are reported as missing, which leads to a fresh copy.
  const pathFile = isDirectory(root) && findPathFile(root);
  if (!pathFile) return missing;
  const lines = readLines(path.join(root, pathFile));
  // Both lines are required, in any order. `#import site` doesn't count, since the comparison
  // covers the whole line. Without a path file, only the programs matter.
  const isSound = lines.some(isSitePackages) && lines.some(line => line.trim().toLowerCase() === IMPORT_SITE);
  return isSound ? missing : [...missing, `${pathFile} config (require "${SITE_PACKAGES}" and "${IMPORT_SITE}")`];
}

const readLines = (file: string) => fs.readFileSync(file, 'utf8').split(/\r?\n/);

/** Lets Python find installed packages. As it comes, it only knows its own. */
function repairKnownPaths(root: string): void {
  // A failure is only logged. The check that follows finds a file that is still wrong and reports
  // it.
  try {
    const name = findPathFile(root);
    if (!name) return;
    const file = path.join(root, name);
    // Known lines get one fixed spelling in their old place, so that the exact comparison below
    // finds them. `lib/site-packages` and `#import site` become `Lib\site-packages` and `import
    // site`; other lines stay as they are.
    const lines = readLines(file).map(line => {
      if (isSitePackages(line)) return SITE_PACKAGES;
      return /^#?import site$/.test(line.trim()) ? IMPORT_SITE : line;
    });
    const absent = [SITE_PACKAGES, IMPORT_SITE].filter(line => !lines.includes(line));
    // Trailing line breaks are removed first, so added lines follow directly. `python312.zip`,
    // `.`, `#import site` end up as `python312.zip`, `.`, `import site`, `Lib\site-packages`.
    const text = `${[lines.join('\n').replace(/\n+$/, ''), ...absent].join('\n')}\n`;
    // A file that is already right isn't written again, so repeated calls leave it untouched.
    if (text !== fs.readFileSync(file, 'utf8')) fs.writeFileSync(file, text);
  } catch (error) {
    console.warn('[python-runtime] Failed to normalize user runtime _pth:', error);
  }
}

function writeState(root: string, sourceRoot: string): void {
  // Size and time of change of each program, for example
  // `python.exe:1024:1700000000000|python3.exe:missing`.
  const signature = REQUIRED_FILES.map(name => {
    const stat = fs.statSync(path.join(root, name), { throwIfNoEntry: false });
    return stat ? `${name}:${stat.size}:${Math.floor(stat.mtimeMs)}` : `${name}:missing`;
  }).join('|');
  const state = { syncedAt: Date.now(), sourceRoot, signature };
  fs.writeFileSync(path.join(root, PYTHON_RUNTIME_STATE_FILE), `${JSON.stringify(state, null, 2)}\n`);
}

/** Returns what went wrong, or null. */
async function tryBootstrapPip(root: string): Promise<string | null> {
  const python = findFirstExisting(REQUIRED_FILES.map(name => path.join(root, name)));
  if (!python) return 'python executable not found in runtime root';
  // `??` goes on only after null, that is, after success. If `ensurepip` fails, its message is
  // returned and pip isn't started.
  return (
    (await runPythonCommand(root, python, ['-m', 'ensurepip', '--upgrade'])) ??
    (await runPythonCommand(root, python, ['-m', 'pip', '--version']))
  );
}

async function runPythonCommand(root: string, python: string, args: string[]): Promise<string | null> {
  // The copy's own folders come first, so that a Python installed elsewhere doesn't take
  // precedence. The program's own environment stays unchanged.
  const env = { ...process.env, PATH: mergeWindowsPath(...commandFolders(root), process.env.PATH) };
  const { code, stdout, stderr } = await runProgram(python, args, { cwd: root, env, timeoutMs: COMMAND_TIMEOUT_MS });
  // The most telling text available: error output, then normal output, then the bare exit code.
  return code === 0 ? null : stderr.trim() || stdout.trim() || `exit code ${code}`;
}
