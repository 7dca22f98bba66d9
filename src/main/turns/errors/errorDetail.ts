/*
 * Fills in the provider and model that an error does not name, looks up the source of that
 * provider, and hands it all to the shared builder. Both fall back separately, so the result can
 * join the error's model with the turn's provider.
 */
import { buildCoworkErrorDetail } from '@shared/cowork/errors/errorDetail';
import type { CoworkErrorDetail } from '@shared/cowork/records';
import type { RuntimeErrorMetadata } from '@shared/runtime';

export interface ErrorDetailOptions {
  /** The model of the turn, used for errors that name none. */
  fallbackModelRef?: string;
  resolveModelSource?: (providerId: string) => { source?: string; providerDisplayName?: string } | undefined;
}

/** Builds the technical detail that is stored with the error's row. */
export function buildOpenClawRuntimeErrorDetail(
  rawErrorMessage: string,
  displayMessage: string,
  metadata: RuntimeErrorMetadata = {},
  options: ErrorDetailOptions = {},
): CoworkErrorDetail | undefined {
  const fallback = splitModelRef(options.fallbackModelRef ?? '');
  // A provider of blanks counts as missing too, which a check for undefined alone would not catch.
  const provider = metadata.provider?.trim() || fallback.provider;
  const model = metadata.model?.trim() || fallback.model;
  const source = provider ? options.resolveModelSource?.(provider) : undefined;
  return buildCoworkErrorDetail({
    rawErrorMessage,
    displayMessage,
    metadata: { ...metadata, provider, model },
    modelSource: source?.source,
    providerDisplayName: source?.providerDisplayName,
  });
}

export function splitModelRef(reference: string): { provider?: string; model?: string } {
  const text = reference.trim();
  const slash = text.indexOf('/');
  // Without a slash, or with one at the start, the whole text is the model: '/gpt' stays '/gpt'.
  if (slash <= 0) return text ? { model: text } : {};
  const model = text.slice(slash + 1);
  // Only the first slash divides, so 'openai/gpt/x' gives the model 'gpt/x'. For 'openai/' the
  // model is left out instead of being empty.
  return { provider: text.slice(0, slash), ...(model && { model }) };
}
