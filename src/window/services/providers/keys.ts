/*
 * Sets the provider keys, their order and their names on screen. The custom prefix ties it
 * together: it builds the ten keys, recognises them and is cut off for the default name.
 */
import type { ProviderConfig } from '@shared/app/appConfig';
import { ProviderName, ProviderRegistry } from '@shared/providers';

const CUSTOM_PREFIX = 'custom_';

/** Places for providers that the user defines. */
export const CUSTOM_PROVIDER_KEYS: readonly string[] = Array.from({ length: 10 }, (_, index) => CUSTOM_PREFIX + index);

/** All providers, in the order of the settings page. */
export const providerKeys: readonly string[] = [
  ...Object.values(ProviderName).filter(name => name !== ProviderName.Custom && name !== ProviderName.CrubelaiServer),
  ...CUSTOM_PROVIDER_KEYS,
];

export const isCustomProvider = (key: string) => key.startsWith(CUSTOM_PREFIX);

export const getCustomProviderDefaultName = (key: string) => `Custom${key.slice(CUSTOM_PREFIX.length)}`;

export function getProviderDisplayName(key: string, config?: Pick<ProviderConfig, 'displayName'>): string {
  // An empty name counts as none, so `custom_2` shows as `Custom2`. Built-in providers ignore a
  // configured name.
  if (isCustomProvider(key)) return config?.displayName || getCustomProviderDefaultName(key);
  return ProviderRegistry.get(key)?.label ?? key.charAt(0).toUpperCase() + key.slice(1);
}
