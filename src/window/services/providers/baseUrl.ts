import { ApiFormat, ProviderName, ProviderRegistry } from '@shared/providers';
import { defaultConfig } from '../config/defaults';

/** The form in which two addresses are compared. */
export const normalizeBaseUrl = (url: string) => url.trim().replace(/\/+$/, '').toLowerCase();

export function getProviderDefaultBaseUrl(key: string, format: ApiFormat): string | undefined {
  return key === ProviderName.Gemini ? undefined : ProviderRegistry.getSwitchableBaseUrl(key, format);
}

/** Whether the address is one of the provider's own: one that the user typed never follows a change of the format. */
export function shouldAutoSwitchProviderBaseUrl(key: string, currentBaseUrl: string): boolean {
  return [ApiFormat.Anthropic, ApiFormat.OpenAI]
    .flatMap(format => ProviderRegistry.getSwitchableBaseUrl(key, format) ?? [])
    .some(url => normalizeBaseUrl(url) === normalizeBaseUrl(currentBaseUrl));
}

/** The address that a request or an export uses. */
export function resolveBaseUrl(key: string, baseUrl: string, format: ApiFormat): string {
  const own = getProviderDefaultBaseUrl(key, format);
  if (!baseUrl.trim()) return own ?? defaultConfig.providers?.[key]?.baseUrl ?? '';
  return own && shouldAutoSwitchProviderBaseUrl(key, baseUrl) ? own : baseUrl;
}
