import fs from 'node:fs';
import path from 'node:path';
import { RUNTIME_CLIENT_MODULE } from '@shared/runtime';
import { GATEWAY_BUNDLE } from './entry';
import { unpackRuntime } from './unpackRuntime';
import { ensureOpenClawWorkerShimsForBundle } from './workerShims';

/** A packaged runtime can come as this archive, which installs faster than its many files. */
export const RUNTIME_ARCHIVE = 'gateway.tar';
const ENTRIES = ['openclaw.mjs', 'dist/entry.js'];
/** Needed beside the bundle: the administration pages, and the client that the main process connects with. */
const PLAIN_FILES = ['dist/control-ui', path.dirname(RUNTIME_CLIENT_MODULE)];

/** Unpacks what is missing to load the runtime. Never throws: the start then says what it did not find. */
export async function ensureBareEntryFiles(root: string, platform: NodeJS.Platform): Promise<void> {
  const isMissing = (name: string) => !fs.existsSync(path.join(root, name));
  const hasBundle = !isMissing(GATEWAY_BUNDLE);
  if (hasBundle) {
    if (PLAIN_FILES.some(isMissing)) await unpack(root, PLAIN_FILES.filter(isMissing));
    ensureOpenClawWorkerShimsForBundle(root);
    // Elsewhere the bundle does not run by itself.
    if (platform === 'win32') return;
  }
  const missing = ENTRIES.filter(isMissing);
  if (missing.length > 0)
    await unpack(
      root,
      missing.map(name => (name === 'dist/entry.js' ? 'dist' : name)),
    );
}

async function unpack(root: string, entries: string[]): Promise<void> {
  const file = path.join(root, RUNTIME_ARCHIVE);
  if (!fs.existsSync(file)) return;
  const startedAt = performance.now();
  try {
    await unpackRuntime(file, root, {
      isWanted: name => entries.some(entry => `${name}/`.startsWith(`${entry}/`)),
      isEntry: name => ENTRIES.includes(name),
    });
    const elapsed = Math.round(performance.now() - startedAt);
    console.log(`[OpenClaw] unpacked ${entries.join(' and ')} of the runtime (${elapsed}ms)`);
  } catch (error) {
    console.error(`[OpenClaw] Failed to unpack ${entries.join(' and ')} of the runtime:`, error);
  }
}
