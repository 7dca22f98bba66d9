// Builds what changed since the last build: `node scripts/build.mjs [target] …`, all targets without a name.
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const dist = join(root, 'dist');

const targets = {
  main: {
    sources: ['src/main', 'src/shell', 'src/shared'],
    output: 'dist/main',
    build: async output => {
      await bundle({
        entryPoints: { index: 'src/main/entry.ts' },
        outdir: output,
        // What is needed late or never loads only then.
        splitting: true,
        chunkNames: 'chunks/[name]-[hash]',
        platform: 'node',
        target: 'node20',
        sourcemap: 'linked',
        // Few files load in half the time of a thousand. What brings machine code stays where it was installed, and so
        // does an interpreter for proxy scripts that hardly any start needs.
        external: ['better-sqlite3', '@napi-rs/keyring', 'pac-proxy-agent', 'sharp'],
        banner: {
          js: "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);",
        },
      });
      escapeWideCharacters(output);
    },
  },
  skillWorker: {
    sources: ['src/main/skills', 'src/main/ground', 'src/shared'],
    output: 'dist/skillWorker.cjs',
    build: output =>
      bundleThread('src/main/skills/worker/thread.ts', output, {
        // Only analyses TypeScript, and would bring its whole compiler.
        alias: { '@nodesecure/ts-source-parser': './src/main/skills/security/noTypeScript.ts' },
      }),
  },
  migrationWorker: {
    sources: ['src/main/storage', 'src/main/ground', 'src/shared'],
    output: 'dist/migrationWorker.cjs',
    build: output => bundleThread('src/main/storage/migration/thread.ts', output, { external: ['better-sqlite3'] }),
  },
  proxyFile: {
    sources: ['src/shell/net/proxyFile'],
    output: 'dist/proxyFile.cjs',
    build: output =>
      bundleThread('src/shell/net/proxyFile/thread.ts', output, { external: ['@tootallnate/quickjs-emscripten'] }),
  },
  computerUse: {
    sources: ['src/computerUse', 'src/shared'],
    output: 'dist/computerUse.mjs',
    build: output =>
      bundle({ entryPoints: ['src/computerUse/entry.ts'], outfile: output, platform: 'node', target: 'node20' }),
  },
  bridge: {
    sources: ['src/window/entry', 'src/window/bridge', 'src/shell', 'src/shared'],
    output: 'dist/bridge.js',
    build: output => bundle({ entryPoints: ['src/window/entry/bridgeScript.ts'], outfile: output, format: 'iife' }),
  },
  frame: {
    sources: ['src/shell'],
    output: 'dist/frame.js',
    build: output =>
      bundle({ entryPoints: ['src/shell/page/frame.ts'], outfile: output, format: 'iife', minify: true }),
  },
  guest: {
    sources: ['src/window/guest', 'src/shared'],
    output: 'dist/guest.js',
    build: output =>
      bundle({ entryPoints: ['src/window/guest/index.ts'], outfile: output, format: 'iife', minify: true }),
  },
  slides: {
    sources: ['src/window/entry/slideScript.ts', 'src/window/screens/artifacts/previews/document/pptx'],
    output: 'dist/slides.js',
    build: output =>
      bundle({ entryPoints: ['src/window/entry/slideScript.ts'], outfile: output, format: 'iife', minify: true }),
  },
  window: {
    sources: ['src/window', 'src/shared', 'vite.config.ts'],
    output: 'dist/window',
    // In a process of its own: Vite sets NODE_ENV, which would reach the program and all that its agents start.
    // Two may run at once, each with an output of its own.
    build: output =>
      runScript('node_modules/vite/bin/vite.js', 'build', '--bypass-lock', '--logLevel', 'warn', '--outDir', output),
  },
  runtime: {
    sources: ['src/runtime', 'src/shared'],
    output: 'vendor/openclaw-runtime/current',
    script: 'src/runtime/build.mjs',
  },
  skills: { sources: ['src/skills', 'package.json'], output: 'SKILLs', script: 'src/skills/build.mjs' },
};

async function bundle(options) {
  const { build } = await import('esbuild');
  await build({
    absWorkingDir: root,
    bundle: true,
    format: 'esm',
    target: 'chrome120',
    logLevel: 'warning',
    ...options,
  });
}

/** Builds the script of a thread in the main process. */
function bundleThread(entry, output, options) {
  return bundle({
    entryPoints: [entry],
    outfile: output,
    platform: 'node',
    target: 'node20',
    format: 'cjs',
    ...options,
  });
}

/**
 * A single character beyond Latin-1 doubles the memory that a running script's text takes. The bundler leaves them in
 * patterns and comments, where their escape means the same.
 */
function escapeWideCharacters(folder) {
  for (const name of readdirSync(folder, { recursive: true })) {
    if (!name.endsWith('.js')) continue;
    const text = readFileSync(join(folder, name), 'utf8');
    const escaped = character => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`;
    writeFileSync(join(folder, name), text.replace(/[^\0-\xff]/g, escaped));
  }
}

/** Stands for the content of everything a target is made from, as far as size and time of its files tell. */
function fingerprint(sources) {
  const hash = createHash('sha1');
  const add = path => {
    const stat = statSync(join(root, path), { throwIfNoEntry: false });
    if (!stat) return;
    if (stat.isDirectory()) {
      for (const name of readdirSync(join(root, path)).sort()) add(`${path}/${name}`);
    } else if (!/\.test\.tsx?$/.test(path)) {
      hash.update(`${path} ${stat.size} ${stat.mtimeMs}\n`);
    }
  };
  for (const path of [...sources, 'scripts/build.mjs', 'tsconfig.json', 'package-lock.json']) add(path);
  return hash.digest('hex');
}

/** The new output takes the old one's place at once, so a program that is starting never sees half of it. */
function replace(fresh, output, attempts = 5) {
  const old = `${fresh}.old`;
  try {
    if (existsSync(output)) renameSync(output, old);
    renameSync(fresh, output);
  } catch (error) {
    // Another build put its output there in the same moment.
    if (attempts === 1) throw error;
    rmSync(old, { recursive: true, force: true });
    replace(fresh, output, attempts - 1);
  }
  rmSync(old, { recursive: true, force: true });
}

async function runScript(script, ...args) {
  // Whoever asks for the build, a test for example: libraries must not come in their slow form for developers.
  const env = { ...process.env, NODE_ENV: 'production' };
  const child = spawn(process.execPath, [script, ...args], { cwd: root, env, stdio: 'inherit' });
  const code = await new Promise((done, fail) => child.on('error', fail).on('exit', done));
  if (code !== 0) throw new Error(`${script} ended with code ${code}.`);
}

async function buildTarget(name) {
  const { sources, output, build, script } = targets[name];
  if (script && !existsSync(join(root, script))) return;
  const stamp = join(dist, '.stamps', name);
  const current = fingerprint(sources);
  if (existsSync(join(root, output)) && existsSync(stamp) && readFileSync(stamp, 'utf8') === current) return;

  const started = performance.now();
  if (script) {
    await runScript(script);
  } else {
    const fresh = join(dist, `.new-${process.pid}-${name}`);
    await build(fresh);
    replace(fresh, join(root, output));
  }
  mkdirSync(dirname(stamp), { recursive: true });
  writeFileSync(stamp, current);
  console.log(`Built ${name} in ${Math.round(performance.now() - started)} ms.`);
}

export async function buildAll(names = Object.keys(targets)) {
  const results = await Promise.allSettled(names.map(buildTarget));
  const failed = names.filter((_, i) => results[i].status === 'rejected');
  for (const [i, result] of results.entries()) {
    if (result.status === 'rejected') console.error(`Building ${names[i]} failed: ${result.reason?.message}`);
  }
  if (failed.length) throw new Error(`Not built: ${failed.join(', ')}.`);
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  const names = process.argv.slice(2);
  const unknown = names.find(name => !targets[name]);
  if (unknown) {
    console.error(`There is no build target "${unknown}". Known: ${Object.keys(targets).join(', ')}.`);
    process.exit(1);
  }
  await buildAll(names.length ? names : undefined).catch(error => {
    console.error(error.message);
    process.exit(1);
  });
}
