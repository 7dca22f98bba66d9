import { runCommand } from '@main/ground/runCommand';
import { errorText } from '@shared/errorText';

const options = { timeoutMs: 10_000 };

/** Files from an archive can be hidden or read-only, which would prevent later changes. Never throws. */
export async function normalizeWindowsSkillDirectoryAttrs(directory: string): Promise<void> {
  if (process.platform !== 'win32') return;
  try {
    await clearAttributes(directory);
    console.log(`[skills] install normalization applied for ${directory}`);
  } catch (error) {
    console.warn(`[skills] install normalization failed for ${directory}: ${errorText(error)}`);
  }
}

/** Gives the user all rights to a directory, so that it can be deleted. Never throws. */
export async function takeWindowsDirectory(directory: string): Promise<void> {
  try {
    await runCommand('icacls', [directory, '/reset', '/t', '/c'], options);
    await clearAttributes(directory);
  } catch (error) {
    console.warn(`[skills] The rights of ${directory} could not be changed: ${errorText(error)}`);
  }
}

const clearAttributes = (directory: string) => runCommand('attrib', ['-r', '-s', '-h', directory, '/s', '/d'], options);
