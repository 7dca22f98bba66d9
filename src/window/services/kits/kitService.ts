/*
 * Carries the window's kit requests over the desktop bridge and puts the answers in the store. The
 * catalogue is kept in memory after a full success, and calls made while it is loading share one
 * request. Failed reads of either list are logged and become empty values, so callers need no
 * error handling for them. Installing and uninstalling hand back the bridge's answer and leave the
 * store alone, so showInstalledKits has to run afterwards for the window to see the change.
 */
import { isRecord } from '@shared/json';
import type { InstalledKits, MarketplaceKit } from '@shared/kits/records';
import { isOffered } from '@window/services/capabilities';
import { kitSlice } from '@window/state/kitSlice';
import { store } from '@window/state/store';
import { readKit } from './readKit';

const { setMarketplaceKits, setInstalledKits } = kitSlice.actions;

/** The window's requests about kits. */
class KitService {
  private catalogue: MarketplaceKit[] | undefined;
  /**
   * Set only while a request is running. Both this and the catalogue must be undefined for a new
   * request to start.
   */
  private loading: Promise<MarketplaceKit[]> | undefined;

  /** Returns an empty list if the catalogue cannot be loaded. The next call tries again. */
  fetchMarketplaceKits(): Promise<MarketplaceKit[]> {
    // An empty list counts as loaded too, because an array is truthy.
    if (this.catalogue) return Promise.resolve(this.catalogue);
    this.loading ??= this.load().finally(() => {
      this.loading = undefined;
    });
    return this.loading;
  }

  async installKit({ id, version = '0.0.0', skills, mcpServers, connectors }: MarketplaceKit) {
    // Answers in the form of a failed request, without asking the bridge.
    if (!skills?.bundle) return { success: false, error: 'Kit has no skill bundle URL' } as const;
    const { bundle: bundleUrl, list: skillList = [] } = skills;
    const skillListIds = skillList.map(skill => skill.id);
    return window.desktopBridge.kits.install({
      kitId: id,
      bundleUrl,
      version,
      skillListIds,
      skillList,
      mcpServers: mcpServers ?? null,
      connectors: connectors ?? null,
    });
  }

  uninstallKit(kitId: string) {
    return window.desktopBridge.kits.uninstall(kitId);
  }

  async getInstalledKits(): Promise<InstalledKits> {
    try {
      const answer = await window.desktopBridge.kits.listInstalled();
      return answer.success ? (answer.installed ?? {}) : {};
    } catch (error) {
      console.error('[KitService] Error loading installed kits:', error);
      return {};
    }
  }

  /**
   * The next fetchMarketplaceKits after this asks the store again, unless a request is already
   * running.
   */
  clearCache(): void {
    this.catalogue = undefined;
  }

  /** Puts both lists where the composer and the kits page find them. */
  async showKits(): Promise<void> {
    // The two lists load side by side, and each is dispatched as soon as it arrives, so a slow
    // catalogue doesn't hold back the installed kits.
    await Promise.all([
      this.fetchMarketplaceKits().then(kits => store.dispatch(setMarketplaceKits(kits))),
      this.showInstalledKits(),
    ]);
  }

  async showInstalledKits(): Promise<void> {
    store.dispatch(setInstalledKits(await this.getInstalledKits()));
  }

  private async load(): Promise<MarketplaceKit[]> {
    // This empty list isn't kept, so the check is made again on the next call.
    if (!isOffered('skillsManagement')) return [];
    try {
      const answer = await window.desktopBridge.kits.fetchStore();
      if (!answer.success || !answer.data) {
        console.warn('[KitService] Failed to fetch kit store:', !answer.success && answer.error);
        return [];
      }
      // The answer is JSON text whose inner value may itself be JSON text, hence the second parse.
      // Text that can't be parsed ends in the catch below.
      const sent = JSON.parse(answer.data)?.data?.value;
      const value = typeof sent === 'string' ? JSON.parse(sent) : sent;
      if (!isRecord(value)) {
        console.warn('[KitService] Unexpected kit store response structure');
        return [];
      }
      // An entry that readKit rejects is dropped without losing the others.
      const kits = Array.isArray(value.kits) ? value.kits.flatMap(kit => readKit(kit) ?? []) : [];
      // With a warning the store was out of reach, and may be back the next time.
      if (!answer.warning) this.catalogue = kits;
      return kits;
    } catch (error) {
      console.error('[KitService] Error loading marketplace kits:', error);
      return [];
    }
  }
}

export const kitService = new KitService();
