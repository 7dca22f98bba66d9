/*
 * Picks a command by the first argument and hands it the rest. Each command checks its arguments
 * before it imports the module that does the work, so `--version` and wrong calls load little. A
 * wrong call exits with code 2, a failure or a missing variable with code 1, and the reason goes
 * to standard error.
 */
import { parseArgs } from 'node:util';
import { runtimeVersion } from './version';

/**
 * The return type `never` lets TypeScript narrow after a check: past `if (!stateDir) stop(...)`,
 * `stateDir` is a string.
 */
function stop(message: string, code: number): never {
  process.stderr.write(`${message}\n`);
  process.exit(code);
}

async function runGateway(args: string[]): Promise<void> {
  const { values } = parseArgs({ args, options: { port: { type: 'string' } }, strict: false });
  const port = Number(values.port);
  // Without `--port` the number is NaN and fails the first check. The upper limit leaves room for
  // the port two above, which answers questions about the browser: 65,533 + 2 = 65,535.
  if (!Number.isInteger(port) || port < 1 || port > 65_533) stop('gateway needs --port <port>', 2);
  const { startGateway } = await import('./gateway');
  await startGateway(port).catch(error => stop(error.message, 1));
}

async function runMemory([action, ...options]: string[]): Promise<void> {
  if (action !== 'index') stop(`unknown command: memory ${action ?? ''}`.trim(), 2);
  const { indexMemories } = await import('./memory/indexAll');
  await indexMemories(options.includes('--force')).catch(error => stop(error.message, 1));
}

async function runPlugins([action, ...args]: string[]): Promise<void> {
  const [source, ...options] = args;
  if (action !== 'install' || !source) stop('usage: plugins install <folder or .tgz> [--force]', 2);
  const stateDir = process.env.OPENCLAW_STATE_DIR?.trim();
  if (!stateDir) stop('OPENCLAW_STATE_DIR is not set', 1);
  const { installPlugin } = await import('./plugins/installPlugin');
  const id = await installPlugin(source, stateDir, options.includes('--force')).catch(error => {
    // Line breaks become spaces, so that the reason stays on one line.
    stop(`The plug-in was not installed: ${error.message}`.replaceAll('\n', ' '), 1);
  });
  process.stdout.write(`installed ${id}\n`);
}

/** Takes over what earlier versions have left. Meant to run before the gateway, which keeps the jobs in memory. */
async function runDoctor(options: string[]): Promise<void> {
  if (!options.includes('--fix')) stop('usage: doctor --non-interactive --fix', 2);
  const { OPENCLAW_STATE_DIR: stateDir, OPENCLAW_CONFIG_PATH: configPath } = process.env;
  if (!stateDir || !configPath) return stop('OPENCLAW_STATE_DIR and OPENCLAW_CONFIG_PATH must be set', 1);
  const { importOldJobs } = await import('./schedule/importOldJobs');
  const problems = importOldJobs(configPath, stateDir);
  // Exit code 1 tells the caller that something was left behind, with one problem on each line.
  if (problems.length > 0) stop(`Not all scheduled tasks were taken over.\n${problems.join('\n')}`, 1);
}

/**
 * Without arguments the command is an empty text, which ends in the last branch as unknown.
 */
const [command = '', ...args] = process.argv.slice(2);
if (command === '--version') process.stdout.write(`${runtimeVersion}\n`);
else if (command === 'gateway') await runGateway(args);
else if (command === 'doctor') await runDoctor(args);
else if (command === 'memory') await runMemory(args);
else if (command === 'plugins') await runPlugins(args);
else stop(`unknown command: ${command}`, 2);
