// Builds the agent runtime into `vendor/openclaw-runtime/current`, complete as a program of its own.
import { cpSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

/**
 * From `src/runtime/build.mjs`, the three steps up lead to `src/runtime`, `src` and the root of
 * the project.
 */
const root = dirname(dirname(dirname(fileURLToPath(import.meta.url))));
const output = join(root, 'vendor/openclaw-runtime/current');
/**
 * Everything is first written to this neighbour of the output, so a build that fails halfway
 * leaves the previous one in place. Being in the same parent directory, it can be moved over by a
 * plain rename.
 */
const fresh = `${output}.new-${process.pid}`;
const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));

const plugins = [
  {
    id: 'ask-user-question',
    name: 'Ask the user',
    description: 'Lets the agent ask the user a question and wait for the answer.',
  },
  {
    id: 'crubel-media-generation',
    name: 'Media generation',
    description: 'Hands image, video and skin tool calls to the workbench.',
  },
  {
    id: 'crubel-model-compat',
    name: 'Model compatibility',
    description: 'Marks models whose requests need a profile of their own.',
  },
];

/**
 * Shared by both builds. `playwright-core` stays outside the bundle because it is copied as a
 * whole further down. `define` inserts source text, which is why the version is stringified to get
 * its quotes.
 */
const options = {
  absWorkingDir: root,
  bundle: true,
  platform: 'node',
  target: 'node20',
  format: 'esm',
  logLevel: 'warning',
  external: ['bufferutil', 'utf-8-validate', 'playwright-core'],
  define: { RUNTIME_VERSION: JSON.stringify(version) },
  // Bundled CommonJS packages still ask for Node's modules by `require`.
  banner: {
    js: "import { createRequire as makeRequire } from 'node:module'; const require = makeRequire(import.meta.url);",
  },
};

const write = (path, text) => {
  mkdirSync(dirname(join(fresh, path)), { recursive: true });
  writeFileSync(join(fresh, path), text);
};

await build({
  ...options,
  entryPoints: ['src/runtime/entry.ts'],
  outdir: `${fresh}/dist`,
  chunkNames: 'chunks/[name]-[hash]',
  splitting: true,
});
// Built separately and without splitting, so this module is one file that needs no chunks from
// `dist`.
await build({
  ...options,
  entryPoints: ['src/runtime/client/GatewayClient.ts'],
  outfile: `${fresh}/dist/plugin-sdk/gateway-runtime.js`,
});
// `type: module` makes Node read the `.js` files in `dist` as ES modules, the format they are
// built in.
write('package.json', `${JSON.stringify({ name: 'openclaw', version, type: 'module' }, null, 2)}\n`);
write('openclaw.mjs', "import './dist/entry.js';\n");
for (const plugin of plugins) {
  write(`third-party-extensions/${plugin.id}/openclaw.plugin.json`, `${JSON.stringify(plugin, null, 2)}\n`);
}
// The database of the memory search loads it by its path.
cpSync(
  join(root, 'node_modules/better-sqlite3/build/Release/better_sqlite3.node'),
  `${fresh}/dist/better_sqlite3.node`,
);
// It finds its own files by their paths. Its viewer for recordings is not needed.
cpSync(join(root, 'node_modules/playwright-core'), join(fresh, 'node_modules/playwright-core'), {
  recursive: true,
  // Returning false for a directory leaves out everything below it.
  filter: path => !/playwright-core\/(?:lib\/vite|types)/.test(path),
});
cpSync(join(root, 'src/runtime/templates'), join(fresh, 'docs/reference/templates'), { recursive: true });

/**
 * A directory can't be renamed onto one that has content, so the previous build moves aside first
 * and is deleted only after the new one is in place. `force` covers the first build, when there is
 * nothing to delete.
 */
const old = `${fresh}.old`;
if (existsSync(output)) renameSync(output, old);
renameSync(fresh, output);
rmSync(old, { recursive: true, force: true });
