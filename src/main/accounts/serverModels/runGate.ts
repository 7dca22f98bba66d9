/*
 * Answers whether a turn may start with a given model reference. The reference is first resolved
 * to a provider; references that don't belong to the account pass at once. A model of the account
 * is then judged by its stored metadata, and a refresh comes in between when the reference can't
 * be resolved yet, the verdict is negative or the model has the Kimi K3 profile. Each refusal
 * carries a translated text for the user, and its cause goes to the log.
 */
import type { ServerModelRunGateReason, ServerModels } from '@main/providers/types';
import type { ServerModelRefResolution } from '@main/runtimeConfig/types';
import { ModelRuntimeProfile } from '@shared/providers';
import { t } from '../texts';
import type { RunGateResult } from '../types';
import type { ServerModelCatalogue } from './catalogue';

export interface RunGateDeps {
  catalogue: Pick<ServerModelCatalogue, 'refreshServerModelsForRunPreflight'>;
  models: Pick<ServerModels, 'evaluateServerModelRunGate'>;
  resolveServerModelRefForRun(modelRef: string): ServerModelRefResolution;
}

/**
 * Keyed by the reason type, so a new reason doesn't compile until it has a text. Three reasons
 * share one text; the log line still tells them apart.
 */
const REFUSALS: Record<ServerModelRunGateReason, Parameters<typeof t>[0]> = {
  metadata_missing: 'serverModelMetadataUnavailable',
  runtime_profile_missing: 'serverModelRuntimeProfileUnsupported',
  runtime_profile_unsupported: 'serverModelRuntimeProfileUnsupported',
  transport_unsupported: 'serverModelRuntimeProfileUnsupported',
  tool_calling_unavailable: 'serverModelToolCallingUnavailable',
  agentic_not_ready: 'serverModelAgenticNotReady',
};

const ALLOWED: RunGateResult = { allowed: true };
const refuse = (): RunGateResult => ({ allowed: false, error: t('serverModelMetadataUnavailable') });

/**
 * Decides whether a turn can run with its model. Has no opinion on the user's own models. What is missing or may be old
 * is loaded once.
 */
export async function ensureServerModelReadyForRun(deps: RunGateDeps, modelRef: string): Promise<RunGateResult> {
  const { catalogue, models, resolveServerModelRefForRun } = deps;
  // Shared by both places that refresh. If resolving the reference has already loaded the list,
  // the gate below uses that list and doesn't load it a second time.
  let isFresh = false;
  const refresh = async (purpose: string, modelId: string) => {
    try {
      await catalogue.refreshServerModelsForRunPreflight();
      isFresh = true;
    } catch (error) {
      // A failed refresh is logged and reported as false instead of thrown, so the caller gets a
      // refusal with a text and not an exception.
      console.warn(`[Cowork] failed to refresh server model metadata before ${purpose} "${modelId}"`, error);
    }
    return isFresh;
  };

  let resolved = resolveServerModelRefForRun(modelRef);
  if (resolved.status === 'refresh_required') {
    if (!(await refresh('resolving', resolved.modelId))) return refuse();
    resolved = resolveServerModelRefForRun(modelRef);
  }
  if (resolved.status === 'non_server' || resolved.status === 'unresolved') return ALLOWED;
  // Also catches a reference that still asks for a refresh after the one above, which keeps this
  // from looping.
  if (resolved.status !== 'server') return refuseUnclear(resolved);

  const { modelId } = resolved;
  let gate = models.evaluateServerModelRunGate(modelId);
  // A refusal may rest on old data, so it is checked again before the user sees it. Kimi K3 is
  // checked again even when it is allowed: with agenticReady true in the store and false at the
  // service, the run is refused.
  const mayBeOld = !gate.allowed || gate.metadata.runtimeProfile === ModelRuntimeProfile.MoonshotKimiK3;
  if (mayBeOld && !isFresh) {
    if (!(await refresh('run for', modelId))) return refuse();
    resolved = resolveServerModelRefForRun(modelRef);
    // The new list can change what the reference means. Only the same model of the account may go
    // on; here even a reference that now leads elsewhere is refused, unlike in the first
    // resolution.
    if (resolved.status !== 'server' || resolved.modelId !== modelId) return refuseUnclear(resolved);
    gate = models.evaluateServerModelRunGate(modelId);
  }
  if (gate.allowed) return ALLOWED;
  console.warn(`[Cowork] blocked server model run for "${modelId}"; reason=${gate.reason}.`);
  return { allowed: false, error: t(REFUSALS[gate.reason]) };
}

function refuseUnclear(resolved: ServerModelRefResolution): RunGateResult {
  // Only some resolutions carry providerIds, such as an id that two providers have, so the log
  // names the providers just for those.
  const providers = 'providerIds' in resolved ? ` providers=${resolved.providerIds.join(',')}` : '';
  console.warn(
    `[Cowork] blocked server model run for "${resolved.modelId}"; providerResolution=${resolved.status}${providers}`,
  );
  return refuse();
}
