import type { ProviderModel } from '@shared/app/appConfig';
import { normalizeModelIdForComparison } from '@shared/providers';

/** Context window that a user may set, in tokens. */
export const CW_MIN = 32_000;
export const CW_MAX = 2_000_000;
export const CW_DEFAULT = 200_000;

/** Whether the id would name a model that the list already has. `excludedId` is the model being edited. */
export function hasEquivalentProviderModelId(
  models: readonly Pick<ProviderModel, 'id'>[],
  modelId: string,
  excludedId?: string,
): boolean {
  const id = modelId.trim();
  // Kimi K3 needs special handling however it is written, so it may stand in the list only once.
  const isKimiK3 = (text: string) => normalizeModelIdForComparison(text) === 'kimik3';
  if (!id) return false;
  return models.some(
    model => model.id !== excludedId && (model.id.trim() === id || (isKimiK3(id) && isKimiK3(model.id))),
  );
}

/** Reads "128k", "1.5m" and "200,000". */
export function parseContextWindowInput(text: string): number | undefined {
  const match = /^(\d+(?:\.\d+)?)\s*([km]?)$/.exec(text.trim().toLowerCase().replaceAll(',', ''));
  if (!match) return undefined;
  const unit = { k: 1_000, m: 1_000_000 }[match[2]!] ?? 1;
  const tokens = Math.round(Number(match[1]) * unit);
  return tokens >= CW_MIN && tokens <= CW_MAX ? tokens : undefined;
}
