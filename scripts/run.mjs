// Starts the workbench or checks the project. Uses nothing but Node, so it works before anything is installed.
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));

function run(command, args) {
  const { status } = spawnSync(command, args, { cwd: root, stdio: 'inherit' });
  if (status !== 0) process.exit(status ?? 1);
}

if (!existsSync(join(root, 'node_modules'))) run('npm', ['ci', '--no-audit', '--no-fund']);
const bin = name => join(root, 'node_modules', '.bin', name);
if (process.argv[2] === 'test') {
  run(bin('biome'), ['check']);
  run(bin('tsc'), ['--noEmit']);
  run(bin('vitest'), ['run', '--passWithNoTests']);
}
