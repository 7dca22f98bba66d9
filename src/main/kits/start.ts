import { getKitStoreUrl } from '@main/accounts';
import type { Main } from '@main/app/types';
import { kits as members } from '@shared/kits/bridge';
import { type ComputerUseKitDeps, createComputerUseKit } from './computerUseKit';
import { fetchKitStore } from './kitCatalogue';
import { type KitDeps, KitManager } from './kitManager';

interface KitNeighbours {
  computerUse: ComputerUseKitDeps['computerUse'];
  engine: Pick<ComputerUseKitDeps, 'syncOpenClawConfig'>;
  skills: KitDeps['skills'];
}

export function startKits(
  { shell, store, bridge: { handle } }: Main,
  { skills, computerUse, engine }: KitNeighbours,
): void {
  const { fetch } = shell.net;
  const syncOpenClawConfig: ComputerUseKitDeps['syncOpenClawConfig'] = options => engine.syncOpenClawConfig(options);
  const builtIn = createComputerUseKit({ computerUse, syncOpenClawConfig });
  const kits = new KitManager({ builtIn, store, fetch, temp: shell.app.paths.temp, skills });

  handle(members.fetchStore, 'Failed to fetch kit store', () =>
    fetchKitStore(fetch, getKitStoreUrl(), builtIn.entry ? [builtIn.entry] : []),
  );
  handle(members.listInstalled, 'Failed to list installed kits', () => ({ installed: kits.listInstalled() }));
  handle(members.install, 'Kit installation failed', async request => ({ skillIds: await kits.install(request) }));
  handle(members.uninstall, 'Kit uninstallation failed', kitId => kits.uninstall(kitId));
}
