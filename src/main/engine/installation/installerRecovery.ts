/*
 * Completes an installation whose resources are still packed in a tar. It stops early if a runtime
 * entry exists or no archive is there; otherwise it unpacks the archive, checks again for an
 * entry, writes a marker and removes the archive, in that order. Failures are returned in the
 * result and leave the archive in place for another attempt. Progress is counted per archive entry
 * and handed to the caller in steps.
 */
import fs from 'node:fs';
import path from 'node:path';
import { errorText } from '@shared/errorText';
import type { ReadEntry } from 'tar';
import { SingleFlight } from '../singleFlight';
import { RUNTIME_ARCHIVE } from './bareEntryFiles';
import { GATEWAY_BUNDLE } from './entry';
import { unpackRuntime } from './unpackRuntime';

const INSTALLER_RESOURCES_TAR = 'win-resources.tar';
const INSTALLER_RESOURCES_MARKER = '.win-resources-extracted';
/**
 * The distance between two progress reports, measured in unpacked contents.
 */
const PROGRESS_LOG_STEP_BYTES = 50 * 1024 * 1024;
/**
 * Relative to the resources directory and with forward slashes, because the same strings are
 * joined to paths on the disk and compared with names in the archive. The packed runtime counts
 * too: a later step can unpack it.
 */
const RUNTIME_ENTRIES = [GATEWAY_BUNDLE, 'openclaw.mjs', 'dist/entry.js', RUNTIME_ARCHIVE].map(
  name => `dravik/${name}`,
);

export interface RecoveryProgress {
  entries: number;
  bytes: number;
  totalBytes: number;
}

export interface InstallerRecoveryResult {
  /** Whether the archive was unpacked, or at least in part. */
  attempted: boolean;
  /** Whether there is a runtime now. */
  success: boolean;
  /**
   * Set in every result, even if there is no such file.
   */
  tarPath: string;
  /**
   * This and the elapsed milliseconds are missing if nothing was unpacked.
   */
  entries?: number;
  elapsedMs?: number;
  error?: string;
}

const hasBundledRuntimeEntry = (resourcesDir: string) =>
  RUNTIME_ENTRIES.some(name => fs.existsSync(path.join(resourcesDir, name)));

/**
 * One for the whole module, whatever the arguments: a call that joins a running recovery has no
 * effect with its own directory, reason or callback.
 */
const recovery = new SingleFlight<InstallerRecoveryResult>();

/**
 * Unpacks what an interrupted installer has left packed. Never throws for an archive that can't be unpacked. Calls
 * during a recovery share its result.
 */
export const recoverInstallerResourcesFromTar = (
  resourcesDir: string,
  reason: string,
  onProgress?: (progress: RecoveryProgress) => void,
) => recovery.run(() => recover(resourcesDir, reason, onProgress));

async function recover(
  resourcesDir: string,
  reason: string,
  onProgress: (progress: RecoveryProgress) => void = () => {},
): Promise<InstallerRecoveryResult> {
  const tarPath = path.join(resourcesDir, INSTALLER_RESOURCES_TAR);
  const markerPath = path.join(resourcesDir, INSTALLER_RESOURCES_MARKER);
  // Comes before the look at the archive, so an archive left beside a working runtime is neither
  // read nor removed.
  if (hasBundledRuntimeEntry(resourcesDir)) return { attempted: false, success: true, tarPath };
  const archive = fs.statSync(tarPath, { throwIfNoEntry: false });
  if (!archive) {
    console.warn(
      `[InstallerRecovery] runtime entry is missing and no installer tar is left to recover from (reason=${reason}, extractedMarker=${fs.existsSync(markerPath)}, dir=${resourcesDir})`,
    );
    return { attempted: false, success: false, tarPath, error: 'installer resource tar not found' };
  }

  // `totalBytes` is the size of the archive with its headers and padding, while `bytes` adds up
  // contents only, so the two need not meet at the end.
  const progress: RecoveryProgress = { entries: 0, bytes: 0, totalBytes: archive.size };
  const startedAt = performance.now();
  const elapsed = () => Math.round(performance.now() - startedAt);
  console.log(
    `[InstallerRecovery] runtime entry is missing, extracting ${tarPath} -> ${resourcesDir} (reason=${reason}, tarBytes=${progress.totalBytes})`,
  );
  // Hands out a copy, because `count` goes on changing the object. This first report has zero
  // entries and tells the caller the total.
  onProgress({ ...progress });
  let nextStep = PROGRESS_LOG_STEP_BYTES;
  const count = (entry: ReadEntry) => {
    progress.entries++;
    progress.bytes += entry.size;
    if (progress.bytes < nextStep) return;
    // Goes to the next multiple above the current sum, so one large file causes one report, not
    // several. After 60 MB the next step is (1 + 1) * 50 = 100 MB, after 170 MB it is 200 MB.
    nextStep = (Math.floor(progress.bytes / PROGRESS_LOG_STEP_BYTES) + 1) * PROGRESS_LOG_STEP_BYTES;
    const megabytes = Math.round(progress.bytes / 1024 / 1024);
    console.log(
      `[InstallerRecovery] extract progress: entries=${progress.entries} mb=${megabytes} elapsedMs=${elapsed()}`,
    );
    onProgress({ ...progress });
  };

  // A function, because the entries and the time have to be read when the recovery ends, not here.
  const end = () => ({ attempted: true, tarPath, entries: progress.entries, elapsedMs: elapsed() });
  try {
    // Entries are written in the second pass. If the first one fails, no new entry makes
    // `hasBundledRuntimeEntry` true, and the next call tries again.
    await unpackRuntime(tarPath, resourcesDir, { isEntry: name => RUNTIME_ENTRIES.includes(name), onReadEntry: count });
  } catch (error) {
    console.error(
      `[InstallerRecovery] extraction failed after ${elapsed()}ms and ${progress.entries} entries, keeping ${tarPath}:`,
      error,
    );
    return { ...end(), success: false, error: errorText(error) };
  }
  // An archive can be unpacked without an error and still hold no runtime, so success is judged by
  // the disk.
  if (!hasBundledRuntimeEntry(resourcesDir)) {
    const error = 'runtime entry still missing after extraction';
    console.error(`[InstallerRecovery] ${error}, keeping ${tarPath}`);
    return { ...end(), success: false, error };
  }
  try {
    // From here on the runtime is there, so a failure to write the marker or to remove the archive
    // is only logged and doesn't change the result.
    fs.writeFileSync(markerPath, `${new Date().toISOString()} source=app-recovery reason=${reason}\n`);
  } catch (error) {
    console.warn('[InstallerRecovery] failed to write extraction marker:', error);
  }
  try {
    // Must stay behind the check above, since the archive is what a repeated recovery needs.
    fs.rmSync(tarPath);
  } catch (error) {
    console.warn(`[InstallerRecovery] recovered, but failed to remove ${tarPath}:`, error);
  }
  const result = { ...end(), success: true };
  console.log(
    `[InstallerRecovery] runtime recovered from installer tar (entries=${result.entries}, elapsedMs=${result.elapsedMs})`,
  );
  return result;
}
