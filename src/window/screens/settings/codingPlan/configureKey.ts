/*
 * Sets up a key of the coding plan as the source of models for new tasks. The desktop bridge is
 * asked first, then a default model is picked from its answer, and only then are the settings
 * written and the running API service switched over. A failure in the first two steps therefore
 * leaves the settings as they were. Callers get a text key for the failure, never an exception.
 */
import { CodingPlanAccountErrorCode } from '@shared/codingPlanAccount/constants';
import type { CodingPlanConfiguration, CodingPlanModel } from '@shared/codingPlanAccount/records';
import { ApiFormat, normalizeModelIdForComparison, ProviderName } from '@shared/providers';
import { KELVRA_CODING_BASE_URL } from '@shared/serviceAddresses';
import { apiService } from '@window/services/apiService';
import { configService } from '@window/services/config';
import { settleDefaultModel } from '@window/services/models/defaultModel';
import type { TextKey } from '@window/texts';

const CODING_PLAN_DEFAULT_MODEL_ID = 'vorlo-5.2';

/**
 * Codes that are not listed get the general text.
 */
const FAILURES: Partial<Record<CodingPlanAccountErrorCode, TextKey>> = {
  [CodingPlanAccountErrorCode.NotAuthenticated]: 'codingPlanSessionExpired',
  [CodingPlanAccountErrorCode.PlanKeyRejected]: 'codingPlanKeyRejected',
  [CodingPlanAccountErrorCode.SecureStorageUnavailable]: 'codingPlanSecureStorageUnavailable',
};

/** Makes the models of a plan's key the first choice for new tasks. Returns why that failed, or nothing. */
export async function configureCodingPlanKey(tokenId: number): Promise<TextKey | undefined> {
  try {
    const answer = await window.desktopBridge.codingPlan.configure(tokenId);
    if (!answer.success) return FAILURES[answer.errorCode] ?? 'codingPlanConfigureFailed';
    const defaultModel = resolveCodingPlanDefaultModel(answer.data.models);
    // An answer without models is treated like a rejected key, before anything is stored.
    if (!defaultModel) return 'codingPlanKeyRejected';
    await storeConfiguration(answer.data, defaultModel);
  } catch (error) {
    console.error('[Settings] Failed to configure Coding Plan:', error);
    return 'codingPlanConfigureFailed';
  }
}

export function resolveCodingPlanDefaultModel(models: CodingPlanModel[]): CodingPlanModel | undefined {
  const wanted = normalizeModelIdForComparison(CODING_PLAN_DEFAULT_MODEL_ID);
  // Either the id or the name may match, both compared in normalised form.
  const isWanted = ({ id, name }: CodingPlanModel) =>
    [id, name].some(text => normalizeModelIdForComparison(text) === wanted);
  return models.find(isWanted) ?? models[0];
}

/** Nothing of this waits for "Save", because the key is stored already. */
async function storeConfiguration(
  { credentialRef, tokenId, models: offered }: CodingPlanConfiguration,
  defaultModel: CodingPlanModel,
) {
  const models = offered.map(model => ({ ...model, supportsImage: false }));
  const entry = {
    enabled: true,
    apiKey: '',
    credentialRef,
    codingPlanTokenId: tokenId,
    baseUrl: KELVRA_CODING_BASE_URL,
    apiFormat: ApiFormat.OpenAI,
    models,
  };
  // The function form works on the current settings, so other providers and other model settings
  // are kept. In the provider's own entry the new fields win over the old ones.
  await configService.updateConfig(({ providers = {}, model }) => ({
    providers: { ...providers, [ProviderName.KelvraCoding]: { ...providers[ProviderName.KelvraCoding], ...entry } },
    api: { key: '', baseUrl: KELVRA_CODING_BASE_URL },
    model: {
      ...model,
      availableModels: models.map(({ id, name, supportsImage }) => ({ id, name, supportsImage })),
      defaultModel: defaultModel.id,
      defaultModelProvider: ProviderName.KelvraCoding,
    },
  }));
  const { apiKey, baseUrl, apiFormat } = entry;
  // Stored settings alone do not reach the API service here, so it is given the same values
  // directly.
  apiService.setConfig({ apiKey, credentialRef, baseUrl, provider: ProviderName.KelvraCoding, apiFormat });
  await settleDefaultModel();
}
