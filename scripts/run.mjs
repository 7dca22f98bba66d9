// Starts the workbench or checks the project. Uses nothing but Node, so it works before anything is installed.
import { spawn, spawnSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const BROWSERS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
  'brave-browser',
];
const COMPILER = ['python3', 'make', 'g++'];

function stop(...lines) {
  console.error(lines.join('\n'));
  process.exit(1);
}

function run(command, ...args) {
  // Windows finds npm and the installed tools only through its shell; no argument here comes from outside.
  const { status, error } = spawnSync(command, args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (error) console.error(`${command} could not be started: ${error.message}`);
  return status === 0;
}

function runOrStop(command, ...args) {
  if (!run(command, ...args)) process.exit(1);
}

function onPath(program) {
  return process.env.PATH?.split(delimiter).some(folder => existsSync(join(folder, program)));
}

function checkNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major > 20 || (major === 20 && minor >= 19)) return;
  stop(
    `Kelvra Vorlo Code needs Node.js 20.19 or later; this is ${process.versions.node}.`,
    'Get it from https://nodejs.org/.',
  );
}

/** Whether every package that the lock file wants is there. What is optional may be meant for other systems. */
function packagesInstalled() {
  const read = path => JSON.parse(readFileSync(join(root, path), 'utf8')).packages;
  if (!existsSync(join(root, 'node_modules/.package-lock.json'))) return false;
  const installed = read('node_modules/.package-lock.json');
  return Object.entries(read('package-lock.json')).every(
    ([path, wanted]) => path === '' || wanted.optional || installed[path]?.version === wanted.version,
  );
}

const isDebianRoot = () => process.getuid?.() === 0 && existsSync('/etc/debian_version') && onPath('apt-get');

/** Installs system packages where that is ours to do, else tells how. */
function needSystemPackages(names, reason) {
  if (!isDebianRoot()) {
    const command = existsSync('/etc/debian_version') ? `sudo apt-get install ${names.join(' ')}` : undefined;
    stop(reason, command ? `Install it with: ${command}` : `Install ${names.join(', ')} with your system's packages.`);
  }
  console.log(`${reason} Installing ${names.join(', ')} …`);
  process.env.DEBIAN_FRONTEND ??= 'noninteractive';
  runOrStop('apt-get', 'update', '-qq');
  runOrStop('apt-get', 'install', '-y', '-qq', '--no-install-recommends', ...names);
}

function installPackages() {
  if (packagesInstalled()) return;
  console.log('Installing packages …');
  if (run('npm', 'ci', '--no-audit', '--no-fund')) return;
  const missing = process.platform === 'linux' ? COMPILER.filter(program => !onPath(program)) : [];
  if (missing.length === 0) stop('Installing the packages failed; the lines above say why.');
  needSystemPackages(missing, 'The database module has to be compiled here, and the tools for it are missing.');
  runOrStop('npm', 'ci', '--no-audit', '--no-fund');
}

/** Only Linux has its browsers on the search path; elsewhere the program itself looks for one and tells what to do. */
function installBrowser() {
  if (process.platform !== 'linux' || process.env.CHROME_PATH || BROWSERS.some(onPath)) return;
  const fonts = spawnSync('fc-list', [':lang=zh', 'file'], { encoding: 'utf8' }).stdout?.trim();
  needSystemPackages(
    fonts ? ['chromium'] : ['chromium', 'fonts-noto-cjk'],
    'No Chromium-based browser was found; it shows the windows.',
  );
}

async function build() {
  const { buildAll } = await import('./build.mjs');
  await buildAll().catch(error => stop(error.message));
}

/** Serves the window from its sources, with each change at once. In a process of its own, since it sets NODE_ENV. */
async function serveWindow() {
  const address = 'http://127.0.0.1:5175/';
  const { hostname, port } = new URL(address);
  const server = spawn(
    process.execPath,
    ['node_modules/vite/bin/vite.js', '--host', hostname, '--port', port, '--strictPort'],
    {
      cwd: root,
      stdio: ['ignore', 'pipe', 'inherit'],
    },
  );
  process.once('exit', () => server.kill());
  await new Promise(ready => {
    server.stdout.on('data', text => String(text).includes(port) && ready());
    server.once('exit', () => stop('The development server ended; the lines above say why.'));
  });
  return address;
}

/** Runs one measurement or all, one after another, and fails with any that misses its mark. */
function bench(name) {
  const names = readdirSync(join(root, 'bench'))
    .filter(file => file.endsWith('.mjs'))
    .map(file => file.slice(0, -4));
  if (name && !names.includes(name)) stop(`There is no measurement "${name}". Known: ${names.join(', ')}.`);
  const failed = (name ? [name] : names).filter(each => {
    console.log(`\n${each}`);
    return !run(process.execPath, `bench/${each}.mjs`);
  });
  if (failed.length) stop(`\nNot as they should be: ${failed.join(', ')}.`);
}

checkNode();
installPackages();
installBrowser();

const tool = name => join(root, 'node_modules', '.bin', name);
if (process.argv[2] === 'test') {
  runOrStop(tool('biome'), 'check');
  runOrStop(tool('tsc'), '--noEmit');
  await build();
  runOrStop(tool('vitest'), 'run');
} else if (process.argv[2] === 'bench') {
  await build();
  bench(process.argv[3]);
} else if (process.argv[2] === 'services') {
  await build();
  const { runnerImport } = await import('vite');
  await runnerImport('./tests/support/services/run.ts', { resolve: { tsconfigPaths: true } });
} else {
  await build();
  if (process.argv[2] === 'dev') process.env.CRUBELAI_DEV_SERVER_URL = await serveWindow();
  await import('../dist/main/index.js');
}
