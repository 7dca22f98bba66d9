/*
 * Keeps the installed kits, the marketplace's kits and the ids of the active ones. The three are
 * set independently, so a new list of kits leaves the active ids as they were.
 */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { InstalledKits, MarketplaceKit } from '@shared/kits/records';

export interface KitState {
  installedKits: InstalledKits;
  marketplaceKits: MarketplaceKit[];
  /** Chosen for the next turn. */
  activeKitIds: string[];
}

const initialState: KitState = { installedKits: {}, marketplaceKits: [], activeKitIds: [] };

export const kitSlice = createSlice({
  name: 'kit',
  initialState,
  reducers: {
    setInstalledKits(state, { payload }: PayloadAction<KitState['installedKits']>) {
      state.installedKits = payload;
    },
    setMarketplaceKits(state, { payload }: PayloadAction<MarketplaceKit[]>) {
      state.marketplaceKits = payload;
    },
    toggleActiveKit(state, { payload }: PayloadAction<string>) {
      const others = state.activeKitIds.filter(id => id !== payload);
      // A shorter list means the id was active, so it goes; otherwise it is added last. From ['a',
      // 'b'], toggling 'a' gives ['b'], and toggling it again gives ['b', 'a'].
      state.activeKitIds = others.length < state.activeKitIds.length ? others : [...others, payload];
    },
    setActiveKitIds(state, { payload }: PayloadAction<string[]>) {
      state.activeKitIds = payload;
    },
    clearActiveKits(state) {
      state.activeKitIds = [];
    },
  },
});
