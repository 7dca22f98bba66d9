import type { ProviderConfig } from '@shared/app/appConfig';
import { ProviderRegistry } from '@shared/providers';
import { defaultConfig } from '../config/defaults';
import { providerKeys } from './keys';

/** A fresh provider table. `secureSuffix` is the translation of "(Secure)" in the names of models. */
export function getDefaultProviders(secureSuffix: string): Record<string, ProviderConfig> {
  return Object.fromEntries(
    Object.entries(defaultConfig.providers ?? {}).map(([key, provider]) => [
      key,
      {
        ...provider,
        models: provider.models?.map(model => ({
          ...model,
          name: model.name.replace('(Secure)', () => secureSuffix),
          supportsImage: ProviderRegistry.resolveModelSupportsImage(key, model.id, model.supportsImage),
        })),
      },
    ]),
  );
}

/** The provider selected when nothing else decides. */
export function getDefaultActiveProvider(): string {
  return providerKeys.find(key => defaultConfig.providers?.[key]?.enabled) ?? providerKeys[0]!;
}
