import type { ProviderModel } from '../app/appConfig';
import type { ApiFormat, OpenClawProviderId } from './enums';

export type ProviderRegion = 'china' | 'global';

export type ModelDefinition = Omit<ProviderModel, 'customParams'>;

export interface ProviderDefinition {
  id: string;
  label: string;
  region: ProviderRegion;
  /** Above 0, the provider leads the English order, smaller first. */
  enPriority?: number;
  defaultBaseUrl: string;
  defaultApiFormat: ApiFormat;
  codingPlanSupported?: boolean;
  codingPlanUrls?: Partial<Record<ApiFormat, string>>;
  /** The format that the coding plan forces. */
  preferredCodingPlanFormat?: ApiFormat;
  /** Replaces the default models while the coding plan is on. */
  codingPlanModels?: ModelDefinition[];
  /** The address for each format that the user may switch to. */
  switchableBaseUrls?: Partial<Record<ApiFormat, string>>;
  /** Only where it differs from `id`. */
  openClawProviderId?: OpenClawProviderId;
  defaultModels: ModelDefinition[];
}
