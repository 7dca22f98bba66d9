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

const [command = '', ...args] = process.argv.slice(2);
if (command === '--version') process.stdout.write(`${runtimeVersion}\n`);
else if (command === 'gateway') await runGateway(args);
else if (command === 'memory') await runMemory(args);
else stop(`unknown command: ${command}`, 2);
