// 10,000 log lines through the program's logger, against printing and appending them by hand.
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { buildSync } from 'esbuild';
import { compare } from './support/compare.mjs';

/**
 * Builds two small programs that print the same lines, runs each in a fresh Node process and
 * compares the times they report. Everything they write goes to a temporary folder, which is
 * removed at the end.
 */
const LINES = 10_000;
const directory = mkdtempSync(join(tmpdir(), 'bench-log-'));
const measure = (name, setUp, write) => {
  // The time goes to stderr because stdout carries the lines being measured. The child takes it
  // itself, so starting Node and loading modules are left out.
  const loop = `const started = performance.now();
    for (let i = 0; i < ${LINES}; i++) ${write}
    process.stderr.write(String(performance.now() - started));`;
  writeFileSync(join(directory, `${name}.ts`), `${setUp}\n${loop}`);
  const outfile = join(directory, `${name}.mjs`);
  buildSync({ entryPoints: [join(directory, `${name}.ts`)], outfile, bundle: true, platform: 'node', format: 'esm' });
  // Building happens once, when measure is called; the returned function just runs the bundle and
  // turns its stderr into a number.
  return () => Number(spawnSync(process.execPath, [outfile], { stdio: ['ignore', 'ignore', 'pipe'] }).stderr);
};

const text = "'[Bench] line ' + i + ' of a run that says what it does'";
await compare({
  name: `${LINES} log lines`,
  limit: 1.1,
  ours: measure(
    'ours',
    `import { initLogger } from ${JSON.stringify(resolve('src/main/app/log/logger.ts'))}; initLogger(${JSON.stringify(directory)});`,
    `console.log(${text});`,
  ),
  bare: measure(
    'bare',
    "import { appendFileSync } from 'node:fs';",
    `{ console.log(${text}); appendFileSync(${JSON.stringify(join(directory, 'bare.log'))}, ${text} + '\\n'); }`,
  ),
});
rmSync(directory, { recursive: true });
