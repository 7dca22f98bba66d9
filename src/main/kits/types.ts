/** What other domains need of the installed kits. */
export interface Kits {
  isComputerUseKitInstalled(): boolean;
}
