/*
 * Turns the configured providers into an object ready for JSON, in which the API keys are
 * encrypted with a password and the other settings stay readable. For each provider the format is
 * settled first, because the address is resolved from it, and the keys are then encrypted side by
 * side. The import reads models through the same normalizing function, so both directions keep the
 * same fields.
 */
import type { ProviderModel } from '@shared/app/appConfig';
import { hasText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import type { ApiFormat } from '@shared/providers';
import { getEffectiveApiFormat } from '@window/services/providers/apiFormat';
import { resolveBaseUrl } from '@window/services/providers/baseUrl';
import type { Providers } from '../rules/providerTable';
import { encryptWithPassword, type PasswordEncryptedValue } from './cipher';

export const EXPORT_TYPE = 'vudizizad-providers';

interface ExportedProvider {
  enabled: boolean;
  apiKey: PasswordEncryptedValue;
  baseUrl: string;
  apiFormat: ApiFormat;
  codingPlanEnabled?: boolean;
  models?: ProviderModel[];
}

export interface ProviderExportFile {
  type: typeof EXPORT_TYPE;
  version: 2;
  exportedAt: string;
  encryption: { algorithm: 'AES-GCM'; keySource: 'password'; keyDerivation: 'PBKDF2' };
  providers: Record<string, ExportedProvider>;
}

export async function buildProvidersExport(providers: Providers, password: string): Promise<ProviderExportFile> {
  // Each entry becomes a promise. Promise.all below keeps their order, and a single failed
  // encryption rejects the whole export, so no file with a part of the providers comes out.
  const entries = Object.entries(providers).map(async ([key, provider]): Promise<[string, ExportedProvider]> => {
    const apiFormat = getEffectiveApiFormat(key, provider.apiFormat);
    const { codingPlanEnabled } = provider;
    const models = normalizeModels(provider.models);
    return [
      key,
      {
        enabled: provider.enabled,
        apiKey: await encryptWithPassword(provider.apiKey, password),
        baseUrl: resolveBaseUrl(key, provider.baseUrl, apiFormat),
        apiFormat,
        ...(codingPlanEnabled !== undefined && { codingPlanEnabled }),
        ...(models && { models }),
      },
    ];
  });
  return {
    type: EXPORT_TYPE,
    version: 2,
    exportedAt: new Date().toISOString(),
    encryption: { algorithm: 'AES-GCM', keySource: 'password', keyDerivation: 'PBKDF2' },
    providers: Object.fromEntries(await Promise.all(entries)),
  };
}

/**
 * A field whose check fails is left out, not replaced: a contextWindow of 0, NaN or '8000'
 * disappears.
 */
const MODEL_FIELDS: [keyof ProviderModel, (value: unknown) => boolean][] = [
  ['supportsImage', value => typeof value === 'boolean'],
  ['supportsThinking', value => typeof value === 'boolean'],
  ['supportsVideo', value => typeof value === 'boolean'],
  ['contextWindow', value => Number.isFinite(value) && (value as number) > 0],
  ['maxTokens', value => Number.isFinite(value) && (value as number) > 0],
  ['customParams', isRecord],
];

/** Returns nothing without a list. Drops entries and fields that are no part of a model. */
export function normalizeModels(models: unknown): ProviderModel[] | undefined {
  if (!Array.isArray(models)) return undefined;
  return models.filter(isRecord).flatMap(model => {
    const { id, name } = model;
    // An entry without a usable id can't be addressed, so flatMap drops it.
    if (!hasText(id)) return [];
    // A missing field is undefined and fails its check. So { id: 'a', maxTokens: 0, supportsImage:
    // true, x: 1 } becomes { id: 'a', name: 'a', supportsImage: true }.
    const fields = MODEL_FIELDS.filter(([field, isValid]) => isValid(model[field]));
    return [
      { id, name: hasText(name) ? name : id, ...Object.fromEntries(fields.map(([field]) => [field, model[field]])) },
    ];
  });
}
