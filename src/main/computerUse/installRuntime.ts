import { createHash } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { fetchSecurely } from '@main/ground/fetchSecurely';
import { unpackZip } from '@main/ground/unpackZip';
import { COMPUTER_USE_VERSION } from '@shared/computerUse/kit';
import { errorText } from '@shared/errorText';
import {
  type ComputerUseRuntimePaths,
  getComputerUseRuntimeBaseDir,
  getComputerUseRuntimeRoot,
  inspectComputerUseRuntime,
} from './inspectRuntime';
import { type ComputerUsePlace, isComputerUseKitSupportedPlatform } from './machine';

export type ComputerUseRuntimeResult =
  { success: true; paths: ComputerUseRuntimePaths } | { success: false; error: string };

const archivePath = (place: ComputerUsePlace) =>
  path.join(
    getComputerUseRuntimeBaseDir(place),
    'downloads',
    `crubelai-computer-use-runtime-win-x64-${COMPUTER_USE_VERSION}.zip`,
  );

/** Downloads the desktop runtime unless it is there. Never throws. */
export async function installComputerUseRuntime(place: ComputerUsePlace): Promise<ComputerUseRuntimeResult> {
  if (!isComputerUseKitSupportedPlatform(place)) {
    return { success: false, error: 'Computer Use runtime is only available on Windows x64.' };
  }
  const root = getComputerUseRuntimeRoot(place);
  const { paths } = inspectComputerUseRuntime(place);
  if (paths) return { success: true, paths };
  const unpacked = `${root}.tmp-${Date.now()}`;
  try {
    const archive = archivePath(place);
    await download(place, archive);
    if ((await sha256Of(archive)) !== place.archive.sha256) {
      throw new Error('Computer Use runtime checksum verification failed');
    }
    await fs.promises.rm(unpacked, { recursive: true, force: true });
    fs.mkdirSync(unpacked, { recursive: true });
    await unpackZip(archive, unpacked);
    const found = inspectComputerUseRuntime(place, unpacked);
    if (!found.paths) throw new Error(`Computer Use runtime archive is invalid: ${found.missing.join(', ')}`);
    await fs.promises.rm(root, { recursive: true, force: true });
    fs.renameSync(unpacked, root);
    const installed = inspectComputerUseRuntime(place);
    if (!installed.paths) throw new Error(`Computer Use runtime install is invalid: ${installed.missing.join(', ')}`);
    console.log('[ComputerUseRuntime] runtime installed successfully');
    return { success: true, paths: installed.paths };
  } catch (error) {
    await fs.promises.rm(unpacked, { recursive: true, force: true }).catch(() => {});
    console.error('[ComputerUseRuntime] runtime installation failed:', error);
    return { success: false, error: errorText(error) };
  }
}

export async function uninstallComputerUseRuntime(place: ComputerUsePlace): Promise<void> {
  await fs.promises.rm(getComputerUseRuntimeRoot(place), { recursive: true, force: true });
  await fs.promises.rm(archivePath(place), { force: true }).catch(() => {});
}

async function download({ archive, fetch }: ComputerUsePlace, file: string): Promise<void> {
  const answer = await fetchSecurely(fetch, archive.url);
  if (!answer.ok) throw new Error(`Computer Use runtime download failed with HTTP ${answer.status}`);
  if (!answer.body) throw new Error('Computer Use runtime download returned an empty body');
  fs.mkdirSync(path.dirname(file), { recursive: true });
  await pipeline(Readable.fromWeb(answer.body as never), fs.createWriteStream(file));
}

export async function sha256Of(file: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(fs.createReadStream(file), hash);
  return hash.digest('hex');
}
