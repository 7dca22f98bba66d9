import type { Fetch } from '@main/ground/fetchSecurely';

/** The machine and the places that computer use depends on. Tests describe other machines. */
export interface ComputerUsePlace {
  platform: string;
  arch: string;
  userData: string;
  /** The desktop runtime, which is downloaded once. */
  archive: { url: string; sha256: string };
  fetch: Fetch;
}

/** The desktop runtime only exists for this machine. */
export const isComputerUseKitSupportedPlatform = ({ platform, arch }: Pick<ComputerUsePlace, 'platform' | 'arch'>) =>
  platform === 'win32' && arch === 'x64';
