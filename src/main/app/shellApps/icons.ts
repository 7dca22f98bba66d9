/*
 * Turns an application's icon into a PNG data URL. On macOS it first converts the bundle's own
 * icon file; if that yields nothing, and on the other platforms, it asks the desktop shell.
 * Failure on both roads means no icon, not an error.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { RunCommand } from '@main/ground/runCommand';
import type { Shell } from '@shell/types';
import { findMacOSAppIconPath } from './macos';
import type { AppCandidate } from './types';

const CONVERSION_TIMEOUT_MS = 5000;

const pngDataUrl = (bytes: Uint8Array) => `data:image/png;base64,${Buffer.from(bytes).toString('base64')}`;

/** Reads the icon and returns it as a data URL. */
export async function extractIcon(
  app: AppCandidate,
  shell: Shell,
  run: RunCommand,
  platform = process.platform,
): Promise<string | undefined> {
  if (platform === 'darwin') {
    const file = app.iconPath || findMacOSAppIconPath(app.path);
    const icon = file && fs.existsSync(file) ? await icnsToPng(file, run) : undefined;
    if (icon) return icon;
  }
  // The shell is not asked before the app is ready; the caller goes without an icon instead of
  // waiting.
  if (!shell.app.ready) return undefined;
  const bytes = await shell.desktop.icon(app.path).catch(() => undefined);
  return bytes?.length ? pngDataUrl(bytes) : undefined;
}

async function icnsToPng(iconFile: string, run: RunCommand): Promise<string | undefined> {
  // Icons are converted in parallel under the same output name, so each conversion needs a
  // directory of its own.
  const directory = await fs.promises.mkdtemp(path.join(os.tmpdir(), 'crubelai-app-icon-'));
  try {
    const output = path.join(directory, 'icon.png');
    await run('/usr/bin/sips', ['-s', 'format', 'png', iconFile, '--out', output], {
      timeoutMs: CONVERSION_TIMEOUT_MS,
    });
    const bytes = await fs.promises.readFile(output);
    return bytes.length ? pngDataUrl(bytes) : undefined;
  } catch {
    // A failed or timed-out conversion, or a missing output file, lets extractIcon go on to the
    // shell's icon.
    return undefined;
  } finally {
    // By now the bytes are in memory, so nobody waits for the removal, and its failure is ignored.
    void fs.promises.rm(directory, { recursive: true, force: true }).catch(() => {});
  }
}
