/*
 * Decides which API format a provider uses and whether the user may pick it. A provider in the
 * table has its format fixed, whatever is stored; for others the stored value counts. One
 * exception, shared by both decisions, lets an earlier choice override the table.
 */
import { ApiFormat, ProviderName } from '@shared/providers';

const FIXED_FORMATS: ReadonlyMap<string, ApiFormat> = new Map([
  [ProviderName.OpenAI, ApiFormat.OpenAI],
  [ProviderName.StepFun, ApiFormat.OpenAI],
  [ProviderName.KelvraCoding, ApiFormat.OpenAI],
  [ProviderName.Brisvane, ApiFormat.OpenAI],
  [ProviderName.Copilot, ApiFormat.OpenAI],
  [ProviderName.Qianfan, ApiFormat.OpenAI],
  [ProviderName.Xai, ApiFormat.OpenAI],
  [ProviderName.Moonshot, ApiFormat.OpenAI],
  [ProviderName.Anthropic, ApiFormat.Anthropic],
  [ProviderName.Gemini, ApiFormat.Gemini],
]);

/** The one format that a provider is bound to. */
export const getFixedApiFormatForProvider = (key: string) => FIXED_FORMATS.get(key);

/**
 * Anything other than OpenAI, including undefined and the Gemini format, becomes Anthropic.
 */
export const normalizeApiFormat = (stored: unknown): ApiFormat =>
  stored === ApiFormat.OpenAI ? ApiFormat.OpenAI : ApiFormat.Anthropic;

export function getEffectiveApiFormat(key: string, stored: unknown): ApiFormat {
  // Must come before the table, which would otherwise answer OpenAI for this provider.
  if (keepsEarlierChoice(key, stored)) return ApiFormat.Anthropic;
  return getFixedApiFormatForProvider(key) ?? normalizeApiFormat(stored);
}

export function shouldShowApiFormatSelector(key: string, stored: unknown): boolean {
  // Once the earlier choice is changed to OpenAI, the exception ends and the selector disappears.
  return !getFixedApiFormatForProvider(key) || keepsEarlierChoice(key, stored);
}

/** Moonshot used to offer both formats, so users who chose the other one keep it. */
const keepsEarlierChoice = (key: string, stored: unknown) =>
  key === ProviderName.Moonshot && stored === ApiFormat.Anthropic;
