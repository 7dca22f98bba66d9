// Memory of the main process at rest, against Node with the same libraries loaded.
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { build } from 'esbuild';
import { compare } from './support/compare.mjs';

/**
 * Starts a script in a child process, lets it rest for three seconds and reads its resident
 * memory. The baseline script is generated here: it imports the external modules that a bundle of
 * the main entry would import.
 */
const REST_MS = 3000;
const program = resolve('dist/main/index.js');
const directory = mkdtempSync(join(tmpdir(), 'bench-memory-'));
const env = { ...process.env, CRUBELAI_HEADLESS: '1', VORLO_CODE_USER_DATA_DIR: join(directory, 'data') };

const { metafile } = await build({
  entryPoints: ['src/main/entry.ts'],
  bundle: true,
  platform: 'node',
  format: 'esm',
  packages: 'external',
  metafile: true,
  write: false,
});
/**
 * The bundle is never written; its metadata is wanted for the import paths, and the set drops
 * duplicates.
 */
const libraries = new Set(Object.values(metafile.outputs).flatMap(output => output.imports.map(({ path }) => path)));
const bare = join(directory, 'bare.mjs');
// Names are resolved to full URLs here because the script lies in a temporary folder, from which
// the packages would not be found.
writeFileSync(
  bare,
  `${[...libraries].map(name => `import ${JSON.stringify(import.meta.resolve(name))};`).join('\n')}
// Node's own HTTP client loads with its first use.
await fetch('data:,');
setInterval(() => {}, 1000);`,
);

async function memoryOf(script) {
  const child = spawn(process.execPath, [script], { env, stdio: 'ignore' });
  await setTimeout(REST_MS);
  // ps gives kilobytes, so 153,600 becomes 150 MB.
  const kilobytes = Number(execFileSync('ps', ['-o', 'rss=', '-p', `${child.pid}`], { encoding: 'utf8' }));
  child.kill('SIGTERM');
  // The next round waits for the exit, as the rounds share one data folder.
  await once(child, 'exit');
  return kilobytes / 1024;
}

await compare({
  name: 'memory at rest',
  unit: 'MB',
  limit: 1.2,
  rounds: 3,
  ours: () => memoryOf(program),
  bare: () => memoryOf(bare),
});
rmSync(directory, { recursive: true, force: true });
