/*
 * Builds one catalogue of the account's models from its neighbours and connects it to the rest of
 * the main process. A sign-out clears the catalogue, and a page that asks for the models gets what
 * the catalogue loads. The caller receives only the gate to ask before a run and the warm-up for
 * startup; the catalogue itself stays in here.
 */
import type { Main } from '@main/app/types';
import type { Engine } from '@main/engine/types';
import type { ServerModels } from '@main/providers/types';
import type { RuntimeModelRefs } from '@main/runtimeConfig/types';
import { auth } from '@shared/accounts/bridge';
import type { Accounts, RunGate } from '../types';
import { ServerModelCatalogue } from './catalogue';
import { ensureServerModelReadyForRun } from './runGate';

interface ServerModelNeighbours {
  accounts: Accounts;
  models: ServerModels;
  modelRefs: RuntimeModelRefs;
  engine: Engine;
}

/** Provides the models of the user's account, for as long as the user is signed in. */
export function startServerModels(
  { shell, bridge }: Main,
  { accounts, models, modelRefs, engine }: ServerModelNeighbours,
): RunGate & Pick<ServerModelCatalogue, 'runStartupCacheWarmup'> {
  const catalogue = new ServerModelCatalogue({
    accounts,
    models,
    clientVersion: shell.app.version,
    openClawConfigHasServerModels: ids => modelRefs.openClawConfigHasServerModels(ids),
    syncOpenClawConfig: options => engine.syncOpenClawConfig(options),
  });
  accounts.onSignedOut(reason => catalogue.clear(reason));
  bridge.handle(auth.getModels, 'The models are unavailable.', async () => ({
    models: await catalogue.loadAvailableServerModels({ reason: 'auth-get-models' }),
  }));
  const deps = {
    catalogue,
    models,
    // The gate takes this function out of deps and calls it without an object, so the arrow is
    // needed to keep modelRefs as the receiver.
    resolveServerModelRefForRun: (reference: string) => modelRefs.resolveServerModelRefForRun(reference),
  };
  return {
    ensureServerModelReadyForRun: reference => ensureServerModelReadyForRun(deps, reference),
    runStartupCacheWarmup: () => catalogue.runStartupCacheWarmup(),
  };
}
