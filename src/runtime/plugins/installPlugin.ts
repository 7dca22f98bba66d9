import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs';
import { join, resolve } from 'node:path';
import { isRecord, parseJson, recordOf } from '@shared/json';
import { describeNpmFailure } from '@shared/npmFailure';
import spawn from 'cross-spawn';
import { extract } from 'tar';
import { EXTENSIONS_DIR } from './loadPlugins';
import { readPlugin } from './readPlugin';

const PLAIN_ENTRIES = new Set(['File', 'OldFile', 'ContiguousFile', 'Directory', 'GNUDumpDir']);
const NPM_ARGS = ['install', '--omit=dev', '--no-audit', '--no-fund'];

/** Installs a plug-in from a directory or a packed archive and returns its id. Throws an error in plain words. */
export async function installPlugin(source: string, stateDir: string, isForced: boolean): Promise<string> {
  if (source.startsWith('clawhub:')) throw new Error('Plug-ins cannot be installed from ClawHub yet');
  const extensions = join(stateDir, EXTENSIONS_DIR);
  mkdirSync(extensions, { recursive: true });
  const staging = mkdtempSync(join(extensions, '.install-'));
  try {
    const directory = await stage(resolve(source), staging);
    const { id, server, skills } = readPlugin(directory);
    if (!server && !skills) throw new Error('it brings neither a server nor skills');
    const target = join(extensions, id);
    if (existsSync(target) && !isForced) throw new Error(`${id} is already installed; --force replaces it`);
    await installDependencies(directory);
    const old = join(staging, 'old');
    if (existsSync(target)) renameSync(target, old);
    renameSync(directory, target);
    return id;
  } finally {
    rmSync(staging, { recursive: true, force: true });
  }
}

async function stage(source: string, staging: string): Promise<string> {
  if (!existsSync(source)) throw new Error(`${source} does not exist`);
  const directory = join(staging, 'new');
  if (statSync(source).isDirectory()) {
    // Otherwise relative links would lead to where the directory was copied from.
    cpSync(source, directory, { recursive: true, verbatimSymlinks: true });
    return directory;
  }
  mkdirSync(directory);
  let refused: string | undefined;
  await extract({
    file: source,
    cwd: directory,
    filter(path, entry) {
      const isPlain = 'type' in entry && PLAIN_ENTRIES.has(entry.type) && !path.split(/[\\/]/).includes('..');
      if (!isPlain || /^([\\/]|[A-Za-z]:)/.test(path)) refused ??= path;
      return !refused;
    },
  });
  if (refused) throw new Error(`the archive contains a link or a path that leads out of it: ${refused}`);
  // npm puts everything into one directory.
  const entries = readdirSync(directory);
  return entries.length === 1 ? join(directory, entries[0]!) : directory;
}

async function installDependencies(directory: string): Promise<void> {
  const file = join(directory, 'package.json');
  const manifest = existsSync(file) && parseJson(readFileSync(file, 'utf8'));
  const { dependencies } = recordOf(manifest);
  if (!isRecord(dependencies) || !Object.keys(dependencies).length || existsSync(join(directory, 'node_modules')))
    return;
  const ownNpm = process.env.CRUBELAI_NPM_BIN_DIR && join(process.env.CRUBELAI_NPM_BIN_DIR, 'npm-cli.js');
  const [command, args] = ownNpm ? [process.execPath, [ownNpm, ...NPM_ARGS]] : ['npm', NPM_ARGS];
  const child = spawn(command, args, { cwd: directory, stdio: ['ignore', 'inherit', 'pipe'], windowsHide: true });
  let errors = '';
  child.stderr!.setEncoding('utf8').on('data', text => {
    errors += text;
  });
  const code = await new Promise((resolve, reject) => child.once('error', reject).once('close', resolve));
  if (code !== 0)
    throw new Error(
      `its dependencies could not be installed: ${describeNpmFailure(errors) || `npm ended with ${code}`}`,
    );
}
