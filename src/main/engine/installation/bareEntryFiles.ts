import fs from 'node:fs';
import path from 'node:path';
import { GATEWAY_BUNDLE } from './entry';
import { ensureOpenClawWorkerShimsForBundle } from './workerShims';

/** A packaged runtime can come as this archive, which installs faster than its many files. */
export const RUNTIME_ARCHIVE = 'gateway.tar';
const CONTROL_UI = 'dist/control-ui';

/** Unpacks what is missing to load the runtime. Never throws: the start then says what it did not find. */
export async function ensureBareEntryFiles(root: string, platform: NodeJS.Platform): Promise<void> {
  const isMissing = (name: string) => !fs.existsSync(path.join(root, name));
  const hasBundle = !isMissing(GATEWAY_BUNDLE);
  if (hasBundle) {
    if (isMissing(`${CONTROL_UI}/index.html`)) await unpack(root, [CONTROL_UI]);
    ensureOpenClawWorkerShimsForBundle(root);
    // Elsewhere the bundle does not run by itself.
    if (platform === 'win32') return;
  }
  const entries = [
    ...(isMissing('openclaw.mjs') ? ['openclaw.mjs'] : []),
    ...(isMissing('dist/entry.js') ? ['dist'] : []),
  ];
  if (entries.length > 0) await unpack(root, entries);
}

async function unpack(root: string, entries: string[]): Promise<void> {
  const file = path.join(root, RUNTIME_ARCHIVE);
  if (!fs.existsSync(file)) return;
  const startedAt = performance.now();
  try {
    const { extract } = await import('tar');
    await extract({ file, cwd: root, strict: true }, entries);
    const elapsed = Math.round(performance.now() - startedAt);
    console.log(`[OpenClaw] unpacked ${entries.join(' and ')} of the runtime (${elapsed}ms)`);
  } catch (error) {
    console.error(`[OpenClaw] Failed to unpack ${entries.join(' and ')} of the runtime:`, error);
  }
}
