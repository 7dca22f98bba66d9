import { parseArgs } from 'node:util';
import { runtimeVersion } from './version';

function stop(message: string, code: number): never {
  process.stderr.write(`${message}\n`);
  process.exit(code);
}

async function runGateway(args: string[]): Promise<void> {
  const { values } = parseArgs({ args, options: { port: { type: 'string' } }, strict: false });
  const port = Number(values.port);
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
    stop(`The plug-in was not installed: ${error.message}`.replaceAll('\n', ' '), 1);
  });
  process.stdout.write(`installed ${id}\n`);
}

const [command = '', ...args] = process.argv.slice(2);
if (command === '--version') process.stdout.write(`${runtimeVersion}\n`);
else if (command === 'gateway') await runGateway(args);
else if (command === 'memory') await runMemory(args);
else if (command === 'plugins') await runPlugins(args);
else stop(`unknown command: ${command}`, 2);
