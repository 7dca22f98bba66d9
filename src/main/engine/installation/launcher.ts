/*
 * Finds the file that starts the gateway and, on Windows, writes a CommonJS launcher to put in
 * front of it. The launcher's source is built here as text: a common prelude sets the compile
 * cache, the arguments and a loader, and one of two endings starts the bundle or the single files.
 * `resolveOpenClawEntry` chooses the ending by what is on the disk. If a launcher can't be
 * written, the functions fall back from the bundle to the single files and from those to the bare
 * entry.
 */
import fs from 'node:fs';
import path from 'node:path';
import { writeFileIfChanged } from '@main/ground/files';
import { GATEWAY_BUNDLE, resolveCommandEntry } from './entry';

/** The runtime takes itself for the main program only if the arguments name its own file. */
const prelude = (entry: string) => `'use strict';
const fs = require('node:fs');
const nodeModule = require('node:module');
const path = require('node:path');
const { pathToFileURL } = require('node:url');

const startedAt = Date.now();
const elapsed = () => Date.now() - startedAt + 'ms';
const log = (message, then) => process.stderr.write('[openclaw-launcher] ' + message + '\\n', then);
const logError = (error, then) => log('failed after ' + elapsed() + ': ' + ((error && error.stack) || error), then);
const beside = name => path.join(__dirname, name);

try {
  const cache = path.join(process.env.OPENCLAW_STATE_DIR || __dirname, '.compile-cache');
  log('compile cache: ' + (nodeModule.enableCompileCache(cache).directory || cache));
} catch {}

function isLauncher(file) {
  try {
    return fs.realpathSync(file).toLowerCase() === fs.realpathSync(__filename).toLowerCase();
  } catch {
    return false;
  }
}
process.argv.splice(1, isLauncher(process.argv[1]) ? 1 : 0, beside(${JSON.stringify(entry)}));

// Keeps the process alive while the runtime loads.
setInterval(() => {}, 30000);

// By its URL, because the letter of a drive would be taken for a scheme.
function load(file) {
  const { href } = pathToFileURL(file);
  log('loading ' + href);
  return import(href).then(() => log('loaded after ' + elapsed()));
}
const stop = error => logError(error, () => process.exit(1));
`;

/**
 * Has no second way to start: if the import of the bundle fails, `stop` logs the error and exits
 * with 1. Reading the size is only for the log, so its failure is ignored.
 */
const BUNDLE_LAUNCHER = `${prelude(GATEWAY_BUNDLE)}
const bundle = beside('${GATEWAY_BUNDLE}');
try {
  log('size of the bundle: ' + (fs.statSync(bundle).size / 1048576).toFixed(1) + ' MB');
} catch {}
load(bundle).catch(stop);
`;

/**
 * `entry` only sets the arguments; the files to load are fixed. The script looks for a bundle
 * again when it runs and, if that fails to load, goes on with the single files. These are tried by
 * `require` first and by import if that throws. The compile cache is flushed after loading, since
 * it would otherwise be written only when the process exits. Doubled backslashes in the template
 * leave one in the written script.
 */
const buildFilesLauncher = (entry: string) => `${prelude(entry)}
function keepCompiled() {
  try {
    nodeModule.flushCompileCache();
  } catch {}
}

function loadFiles() {
  try {
    require('./dist/warning-filter.js').installProcessWarningFilter();
  } catch {}
  try {
    require('./dist/entry.js');
    log('loaded after ' + elapsed());
    keepCompiled();
  } catch (error) {
    log(String(error).split('\\n', 1)[0]);
    load(beside('dist/entry.js')).catch(stop);
  }
}

log(process.version + ' ' + JSON.stringify(process.argv));
const bundle = beside('${GATEWAY_BUNDLE}');
if (fs.existsSync(bundle)) {
  process.argv[1] = bundle;
  log(JSON.stringify(process.argv));
  // Never by require, which blocks for ever on the bundle.
  load(bundle).then(keepCompiled, error => {
    logError(error);
    log('trying the single files');
    loadFiles();
  });
} else {
  loadFiles();
}
`;

/** Returns the file that starts the gateway, or null if the runtime is incomplete. */
export function resolveOpenClawEntry(root: string, platform: NodeJS.Platform): string | null {
  // Needed on Windows as well, where it is the fallback and gives the name for the arguments.
  const entry = resolveCommandEntry(root);
  if (platform !== 'win32') return entry;
  // A bundle is enough by itself here, so `entry` may be null.
  if (fs.existsSync(path.join(root, GATEWAY_BUNDLE))) return ensureGatewayLauncherCjsForBundle(root, entry);
  return entry && ensureGatewayLauncherCjs(root, entry);
}

/** Starts the bundle. If its launcher can't be written, the single files are started. */
function ensureGatewayLauncherCjsForBundle(root: string, entry: string | null): string {
  const launcher = writeLauncher(root, BUNDLE_LAUNCHER);
  if (launcher) return launcher;
  // Without an entry the path is returned although this write failed, so the start then depends on
  // a launcher that is already there.
  return entry ? ensureGatewayLauncherCjs(root, entry) : launcherFile(root);
}

/** Starts the single files. If the launcher can't be written, the entry has to do without it. */
function ensureGatewayLauncherCjs(root: string, entry: string): string {
  return writeLauncher(root, buildFilesLauncher(path.basename(entry))) ?? entry;
}

/**
 * Has to lie in the root, because the script finds the bundle and `dist` from its own directory.
 * The ending `.cjs` keeps `require` usable even if the `package.json` beside it says `module`.
 */
const launcherFile = (root: string) => path.join(root, 'gateway-launcher.cjs');

/**
 * Both kinds of launcher share one file, so a change from single files to a bundle replaces the
 * content. Null tells the caller to try its next choice.
 */
function writeLauncher(root: string, content: string): string | null {
  try {
    writeFileIfChanged(launcherFile(root), content);
    return launcherFile(root);
  } catch (error) {
    console.error('[OpenClaw] Failed to write the gateway launcher:', error);
    return null;
  }
}
