/** What other domains need of the installed kits. */
export interface Kits {
  isComputerUseKitInstalled(): boolean;
}

export const noKits: Kits = { isComputerUseKitInstalled: () => false };
