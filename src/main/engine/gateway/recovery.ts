/*
 * Runs the installer recovery for a packaged Windows program and mirrors its course in the shared
 * engine status. Progress switches the status to installing, success replaces it with a fresh
 * description of the installation, and otherwise the status from before comes back.
 */
import { OpenClawEnginePhase } from '@shared/openclawEngine/records';
import { recoverInstallerResourcesFromTar } from '../installation/installerRecovery';
import { type ProgramPlace, resolveRuntimeMetadata } from '../installation/runtimeDirectory';
import { describeInstallation, type EngineStatus } from './status';

/** Finishes the work of an interrupted Windows installer, and shows its progress. Never throws. */
export async function maybeRecoverInstallerResources(
  place: ProgramPlace,
  status: EngineStatus,
  reason: string,
): Promise<void> {
  if (place.platform !== 'win32' || !place.packaged) return;
  const before = status.get();
  let hasProgress = false;
  try {
    const { attempted, success } = await recoverInstallerResourcesFromTar(
      place.resources,
      reason,
      ({ bytes, totalBytes }) => {
        // Tells the last line that the status was replaced. The percentage stops at 99: both 999
        // and 1000 of 1000 bytes show 99, as the work is not finished yet.
        hasProgress = true;
        status.set({
          phase: OpenClawEnginePhase.Installing,
          version: status.version,
          ...(totalBytes > 0 && { progressPercent: Math.min(99, Math.floor((bytes / totalBytes) * 100)) }),
          message: 'Recovering bundled resources from the installer archive...',
          canRetry: false,
        });
      },
    );
    if (attempted && success) {
      const message = 'OpenClaw runtime was recovered from installer resources.';
      status.set(describeInstallation(resolveRuntimeMetadata(place), message));
      return;
    }
  } catch (error) {
    console.warn('[OpenClaw] installer resource recovery attempt failed:', error);
  }
  // Without this, a failed recovery would leave the status at installing.
  if (hasProgress) status.set(before);
}
