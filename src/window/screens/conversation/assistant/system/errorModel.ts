/*
 * Builds the line under an error that names the model and where it comes from. Missing parts are
 * dropped together with their separators.
 */
import { CoworkErrorModelSource } from '@shared/cowork/enums';
import type { CoworkErrorDetail } from '@shared/cowork/records';
import { t } from '@window/services/i18n';

/**
 * Partial on purpose of the type: a source without an entry adds no qualifier.
 */
const QUALIFIERS: Partial<Record<CoworkErrorModelSource, string>> = {
  [CoworkErrorModelSource.CodingPlan]: 'Coding Plan',
  [CoworkErrorModelSource.BuiltinOAuth]: 'OAuth',
};

/** Where the failing model comes from. */
export function buildErrorModelSourceLabel({
  modelSource,
  providerDisplayName,
}: CoworkErrorDetail): string | undefined {
  if (!modelSource) return undefined;
  if (modelSource === CoworkErrorModelSource.CrubelAIPlan) return t('coworkErrorModelSourceCrubelAIPlan');
  // A provider shown as `P` with a coding plan gives ` (P · Coding Plan)` after the label. With
  // neither part the joined text is empty and no brackets appear.
  const qualifiers = [providerDisplayName, QUALIFIERS[modelSource]].filter(Boolean).join(' · ');
  return t('coworkErrorModelSourceCustomModel') + (qualifiers && ` (${qualifiers})`);
}

export function buildErrorModelLine(detail: CoworkErrorDetail): string | undefined {
  const model = detail.model && `${t('coworkErrorModelLabel')}: ${detail.model}`;
  // An empty line becomes undefined, so callers can test for it.
  return [model, buildErrorModelSourceLabel(detail)].filter(Boolean).join(' · ') || undefined;
}
