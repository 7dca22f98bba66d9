// @vitest-environment happy-dom
import { type Handlers, installTestBridge } from '@support/windowBridge';
import { buildProviderModels, findDefaultModel } from '@window/services/models/providerModels';
import { store } from '@window/state/store';
import { expect, test } from 'vitest';
import { initializeApp } from './initializeApp';

/**
 * A usable provider by default; each test overrides just the fields it is about.
 */
const provider = (fields = {}) => ({ enabled: true, apiKey: 'k', baseUrl: 'https://a.example.com', ...fields });
const models = [
  { id: 'one', name: 'One', supportsImage: true },
  { id: 'two', name: 'Two' },
];

/**
 * `stored` fills the store of the bridge, while `handlers` come last and so replace the default
 * answers. That is how a test makes a single step fail.
 */
function start(stored: Record<string, unknown>, handlers: Handlers = {}) {
  const answers = {
    'app:getServices': () => ({ account: null }),
    'enterprise:getConfig': () => null,
    'agents:list': () => [],
  };
  installTestBridge({ ...answers, ...handlers }, stored);
  return initializeApp();
}

test('the models of enabled providers are offered, the configured one is chosen', async () => {
  const providers = {
    custom_0: provider({ displayName: 'Mine', models }),
    custom_1: provider({ models }),
    custom_2: provider({ enabled: false, models }),
    custom_3: provider(),
  };
  // Both enabled providers have a model `two`, so the provider key must decide.
  const model = { defaultModel: 'two', defaultModelProvider: 'custom_1', availableModels: [] };
  const config = { language: 'en', language_initialized: true, providers, model };
  // The agreement is stored as the text 'true' here, which does not count; only the boolean
  // further down does.
  expect(await start({ app_config: config, privacy_agreed: 'true' })).toMatchObject({ hasAgreedToPrivacy: false });
  const { availableModels, defaultSelectedModel } = store.getState().model;
  // Two models each from `custom_0` and `custom_1`. The disabled provider and the one without
  // models add none.
  expect(availableModels).toHaveLength(4);
  expect(availableModels[0]).toMatchObject({
    id: 'one',
    provider: 'Mine',
    providerKey: 'custom_0',
    supportsImage: true,
  });
  // The model does not mention `supportsImage`; the list turns that into false.
  expect(defaultSelectedModel).toMatchObject({ id: 'two', providerKey: 'custom_1', supportsImage: false });
  expect(document.documentElement.classList.contains('platform-linux')).toBe(true);
  expect(await start({ privacy_agreed: true })).toMatchObject({ hasAgreedToPrivacy: true });
});

test('without a provider for the default model, the first with its id wins, else the first of all', () => {
  const list = buildProviderModels({ custom_0: provider({ models }), custom_1: provider({ models }) });
  const find = (defaultModel: string, defaultModelProvider?: string) =>
    findDefaultModel(list, { model: { defaultModel, defaultModelProvider, availableModels: [] } });
  // The list holds one and two of `custom_0`, then one and two of `custom_1`. Without a provider,
  // `two` is first found at index 1.
  expect(find('two')).toBe(list[1]);
  // A provider that is named but absent does not fall back to the same id elsewhere: the first
  // model of all is taken.
  expect(find('two', 'custom_9')).toBe(list[0]);
  expect(find('gone')).toBe(list[0]);
});

test('a step that fails ends the start', async () => {
  const failure = () => Promise.reject(new Error('locked'));
  // The error must come through unchanged, past the logging in `initializeApp`.
  await expect(start({}, { 'enterprise:getConfig': failure })).rejects.toThrow('locked');
});
