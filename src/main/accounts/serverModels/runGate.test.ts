/*
 * Runs the gate against the real model store and the real reference resolver, and fakes only the
 * refresh. Each row of the table gives the account's models before and after that refresh, and the
 * test compares both the decision and the number of refreshes. The count shows which references
 * are settled from the list at hand and which need the service.
 */
import { isKnownPackageKimiK3ModelId, ServerModels } from '@main/providers';
import { resolveServerModelRefForRun } from '@main/runtimeConfig/agents/agentModelRefs';
import type { ServerModelItem } from '@shared/accounts/serverModels';
import { beforeEach, expect, test, vi } from 'vitest';
import { t } from '../texts';
import { ensureServerModelReadyForRun } from './runGate';

/**
 * Passes the gate as it stands. The refused variants below copy it and switch off one field, so
 * that the refusal can only come from that field.
 */
const kimi: ServerModelItem = {
  modelId: 'kimi-k3',
  apiFormat: 'openai',
  runtimeProfile: 'moonshot-kimi-k3',
  supportsToolCalling: true,
  agenticReady: true,
};
const fast: ServerModelItem = { modelId: 'fast' };

beforeEach(() => {
  // Refusals and failed refreshes write warnings, which would clutter the test output.
  vi.spyOn(console, 'warn').mockReturnValue();
});

/** Lists the models of the account before and after the refresh. Without the second list the refresh fails. */
async function run(modelRef: string, before: ServerModelItem[], after?: ServerModelItem[]) {
  const models = new ServerModels();
  models.updateServerModelMetadata(before);
  // Stands in for the service: it replaces the stored list, or throws as a refresh does without a
  // sign-in.
  const refresh = vi.fn(async () => {
    if (!after) throw new Error('signed out');
    models.updateServerModelMetadata(after);
  });
  const result = await ensureServerModelReadyForRun(
    {
      models,
      catalogue: { refreshServerModelsForRunPreflight: refresh },
      // Reads the store at each call. The gate resolves the reference again after a refresh, and
      // that second call has to see the new list.
      resolveServerModelRefForRun: reference =>
        resolveServerModelRefForRun({
          modelRef: reference,
          availableProviders: {
            openai: ['own', 'both'],
            'crubelai-server': models.getAllServerModelMetadata().map(({ modelId }) => modelId),
          },
          isKnownServerModelCandidate: isKnownPackageKimiK3ModelId,
        }),
    },
    modelRef,
  );
  // Gives true for an allowed run and the error text for a refused one, so that one table column
  // can hold either.
  return [result.allowed || result.error, refresh.mock.calls.length];
}

const UNAVAILABLE = t('serverModelMetadataUnavailable');

// The columns are the name, the model reference, the list before, the list after, the expected
// result and the refresh count. Where the list after is undefined a refresh would fail, so an
// allowed run with 0 refreshes did not depend on the service. Kimi K3 counts 1 even when it is
// already listed, because its stored data is not enough for a run.
test.each<[string, string, ServerModelItem[], ServerModelItem[] | undefined, true | string, number]>([
  ['no model', '', [], undefined, true, 0],
  ["the user's own model", 'openai/anything', [], undefined, true, 0],
  ["the id of the user's own model", 'own', [fast], undefined, true, 0],
  ['a model of the account', 'crubelai-server/fast', [fast], undefined, true, 0],
  ['its id', 'fast', [fast], undefined, true, 0],
  ['a model that has just come', 'crubelai-server/fast', [], [fast], true, 1],
  ['a model that is gone', 'crubelai-server/fast', [], [], UNAVAILABLE, 1],
  ['a model without a sign-in', 'crubelai-server/fast', [], undefined, UNAVAILABLE, 1],
  ['an id that two providers have', 'both', [{ modelId: 'both' }], undefined, UNAVAILABLE, 0],
  ['Kimi K3', 'crubelai-server/kimi-k3', [kimi], [kimi], true, 1],
  ['Kimi K3 by its id, before the list is there', 'kimi-k3', [], [kimi], true, 1],
  ['Kimi K3 by its id, signed out', 'kimi-k3', [], undefined, UNAVAILABLE, 1],
  ['Kimi K3 that is closed', 'kimi-k3', [kimi], [{ ...kimi, agenticReady: false }], t('serverModelAgenticNotReady'), 1],
  [
    'Kimi K3 without tools',
    'kimi-k3',
    [kimi],
    [{ ...kimi, supportsToolCalling: false }],
    t('serverModelToolCallingUnavailable'),
    1,
  ],
  [
    'an unknown profile',
    'odd',
    [{ modelId: 'odd', runtimeProfile: 'x' }],
    [{ modelId: 'odd', runtimeProfile: 'x' }],
    t('serverModelRuntimeProfileUnsupported'),
    1,
  ],
])('%s', async (_, modelRef, before, after, expected, refreshes) => {
  expect(await run(modelRef, before, after)).toEqual([expected, refreshes]);
});
