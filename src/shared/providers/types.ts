import type { ProviderModel } from '../app/appConfig';
import type { ApiFormat, OpenClawProviderId } from './enums';

export type ProviderRegion = 'china' | 'global';

export type ModelDefinition = Omit<ProviderModel, 'customParams'>;

export interface ProviderDefinition {
  id: string;
  label: string;
  region: ProviderRegion;
  /** Providers with a number lead the English list, the smallest first. */
  enPriority?: number;
  defaultBaseUrl: string;
  defaultApiFormat: ApiFormat;
  codingPlanSupported?: boolean;
  codingPlanUrls?: Partial<Record<ApiFormat, string>>;
  /** The only format that works with the coding plan. */
  preferredCodingPlanFormat?: ApiFormat;
  /** The models of the coding plan. */
  codingPlanModels?: ModelDefinition[];
  /** Present if the user can choose the request format. */
  switchableBaseUrls?: Partial<Record<ApiFormat, string>>;
  /** Absent if it equals `id`. */
  openClawProviderId?: OpenClawProviderId;
  defaultModels: ModelDefinition[];
}
