// Builds the skills that come with the program into `SKILLs`, as their users get them.
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const sources = dirname(fileURLToPath(import.meta.url));
const root = dirname(dirname(sources));
const output = join(root, 'SKILLs');
/**
 * Everything is built in a folder beside the output, so a failing build leaves the last result in
 * place. The process id keeps parallel builds apart.
 */
const fresh = `${output}.new-${process.pid}`;
const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));

/**
 * Skills with scripts, and the entry points to bundle for each: `imap` becomes `scripts/imap.js`.
 */
const SCRIPTS = { 'imap-smtp-email': ['imap', 'smtp'] };
const ids = readdirSync(sources, { withFileTypes: true }).flatMap(entry => (entry.isDirectory() ? entry.name : []));

for (const id of ids) {
  mkdirSync(join(fresh, id), { recursive: true });
  // Only a higher version replaces the one that users have.
  const definition = readFileSync(join(sources, id, 'SKILL.md'), 'utf8');
  // With a string as pattern only the first `---` line is replaced, so the version becomes the
  // first entry of the front matter.
  writeFileSync(join(fresh, id, 'SKILL.md'), definition.replace('---\n', `---\nversion: ${JSON.stringify(version)}\n`));
}
for (const [id, names] of Object.entries(SCRIPTS)) {
  await build({
    absWorkingDir: root,
    entryPoints: names.map(name => join(sources, id, `${name}.ts`)),
    outdir: join(fresh, id, 'scripts'),
    bundle: true,
    platform: 'node',
    target: 'node20',
    format: 'cjs',
    logLevel: 'warning',
  });
  // A package around the skill may say otherwise.
  writeFileSync(join(fresh, id, 'scripts/package.json'), '{ "type": "commonjs" }\n');
}
/**
 * The order is the position in the folder listing: the first skill gets 0.
 */
const defaults = Object.fromEntries(ids.map((id, order) => [id, { enabled: true, order }]));
writeFileSync(join(fresh, 'skills.config.json'), `${JSON.stringify({ defaults }, null, 2)}\n`);

/**
 * The previous output is moved aside because a rename can't replace a folder that has content. On
 * a first build there is none, which `force` tolerates.
 */
const old = `${fresh}.old`;
if (existsSync(output)) renameSync(output, old);
renameSync(fresh, output);
rmSync(old, { recursive: true, force: true });
