/*
 * Checks the rules of the provider table on small tables, without rendering any settings. The
 * cases follow a table through its life: merging stored entries with the defaults, choosing what
 * to list and show, changing single fields, and saving the result over what is stored by then.
 * Several cases compare with toBe instead of toEqual, because returning the very same object is
 * how the code reports that nothing changed.
 */
import type { ProviderConfig } from '@shared/app/appConfig';
import { getDefaultProviders } from '@window/services/providers/defaults';
import { expect, test } from 'vitest';
import {
  changeProvider,
  chooseActiveProvider,
  chooseRemainingProvider,
  emptyCustomProvider,
  findFreeCustomKey,
  getCodingPlanAddress,
  keepDefaultModelUsable,
  layChangesOver,
  listShownProviders,
  type Providers,
  setUpProviders,
  switchOnFirstKeys,
} from './providerTable';

/**
 * The tests share this table, so they spread it into new objects instead of writing to it.
 */
const defaults = getDefaultProviders('');
/**
 * Starts from a disabled provider without key, address or models, so a test names only the fields
 * that its result depends on.
 */
const provider = (fields: Partial<ProviderConfig> = {}): ProviderConfig => ({ ...emptyCustomProvider(), ...fields });
/**
 * For example, customs(0, 2) gives entries for custom_0 and custom_2 and leaves custom_1 free.
 */
const customs = (...numbers: number[]): Providers =>
  Object.fromEntries(numbers.map(number => [`custom_${number}`, provider()]));

test('stored entries win over the defaults and are brought up to date', () => {
  const models = [
    { id: 'vision-model', name: 'V' },
    { id: 'coder-model', name: 'C' },
  ];
  const set = setUpProviders(
    {
      qwen: provider({ models }),
      gemini: provider({ apiFormat: 'openai' }),
      'github-copilot': provider({ apiKey: 'token' }),
    },
    defaults,
  );
  // The outdated ids are replaced by position: the first takes the id of the first default model,
  // the second that of the second.
  expect(set.qwen!.models!.map(({ id }) => id)).toEqual(defaults.qwen!.models!.slice(0, 2).map(({ id }) => id));
  expect(set.gemini!.apiFormat).toBe('gemini');
  // A stored Copilot key is a sign-in token, so it is blanked and the entry is marked as signed in
  // instead.
  expect(set['github-copilot']).toMatchObject({ apiKey: '', authType: 'oauth' });
  // Nothing is stored for this provider, so its entry comes from the defaults.
  expect(set.deepseek!.baseUrl).toBe(defaults.deepseek!.baseUrl);
});

test('the list has what the language suggests, what is in use, then the custom ones', () => {
  const providers = { ...defaults, ...customs(1), openai: provider({ apiKey: 'k' }) };
  const shown = listShownProviders(providers, 'zh', false);
  expect(shown[0]).toBe('deepseek');
  // Having a key puts openai behind the suggested providers, and the custom ones follow last.
  expect(shown.slice(-2)).toEqual(['openai', 'custom_1']);
  expect(shown).not.toContain('anthropic');
  // The third argument says that there is no coding plan, which removes this entry even where it
  // would be listed otherwise.
  expect(shown).not.toContain('kelvra-coding');
  // Without a key, being the active provider is enough to stay in the list.
  expect(listShownProviders(defaults, 'zh', false, 'openai')).toContain('openai');
  // The key is empty here; the sign-in alone makes the provider count as in use.
  const signedIn = { ...defaults, 'github-copilot': provider({ authType: 'oauth' }) };
  expect(listShownProviders(defaults, 'zh', false)).not.toContain('github-copilot');
  expect(listShownProviders(signedIn, 'zh', false)).toContain('github-copilot');
});

test('an enabled provider is shown first, else the usual one, else the first of the list', () => {
  const shown = ['deepseek', 'custom_1'];
  // The preferred provider is not in the list and no listed one is enabled, so the first of the
  // list is taken.
  expect(chooseActiveProvider(defaults, shown, 'openai')).toBe('deepseek');
  expect(chooseActiveProvider(defaults, ['openai', 'deepseek'], 'openai')).toBe('openai');
  const enabled = { ...defaults, custom_1: provider({ enabled: true }) };
  expect(chooseActiveProvider(enabled, shown, 'openai')).toBe('custom_1');
  expect(chooseRemainingProvider(enabled, shown)).toBe('custom_1');
  expect(chooseRemainingProvider(defaults, shown)).toBe('deepseek');
});

test('a new custom provider takes the first free place', () => {
  // A gap is filled before the numbering goes on.
  expect(findFreeCustomKey(customs(0, 2))).toBe('custom_1');
  expect(findFreeCustomKey(customs(0, 1, 2))).toBe('custom_3');
  // With custom_0 to custom_9 taken there is no place left, so callers must handle undefined.
  expect(findFreeCustomKey(customs(0, 1, 2, 3, 4, 5, 6, 7, 8, 9))).toBeUndefined();
});

test('the provider’s own address follows the format, a typed one stays', () => {
  const own = defaults.deepseek!;
  const typed = { ...own, baseUrl: 'https://relay.example.com/v1' };
  // Capitals and trailing slashes don't make an address the user's own, so this one must still
  // follow the format.
  const capitals = { ...own, baseUrl: `${own.baseUrl.toUpperCase()}//` };
  expect(changeProvider('deepseek', own, 'apiFormat', 'anthropic').baseUrl).toBe('https://api.deepseek.com/anthropic');
  expect(changeProvider('deepseek', capitals, 'apiFormat', 'anthropic').baseUrl).toMatch(/anthropic$/);
  expect(changeProvider('deepseek', typed, 'apiFormat', 'anthropic').baseUrl).toBe(typed.baseUrl);
});

test('the coding plan brings its own address and models, and takes them along', () => {
  const own = defaults.qwen!;
  // Field values arrive as text, so the switch is turned on with the string 'true'.
  const inPlan = changeProvider('qwen', own, 'codingPlanEnabled', 'true');
  expect(inPlan.models!.map(({ id }) => id)).toEqual(['qwen3.5-plus', 'qwen3-coder-plus']);
  // The plan's address is worked out from the format when asked for; turning the plan on leaves
  // baseUrl as it was.
  expect(getCodingPlanAddress('qwen', inPlan)).toBe('https://coding.dashscope.aliyuncs.com/v1');
  const inAnthropic = changeProvider('qwen', inPlan, 'apiFormat', 'anthropic');
  expect(getCodingPlanAddress('qwen', inAnthropic)).toBe('https://coding.dashscope.aliyuncs.com/apps/anthropic');
  // Leaving the plan puts the default models back, so the entry equals the one it started from.
  expect(changeProvider('qwen', inPlan, 'codingPlanEnabled', 'false')).toEqual(own);
});

test('typing a key chooses the key where a sign-in would do as well', () => {
  expect(changeProvider('minimax', provider(), 'apiKey', 'k')).toMatchObject({ apiKey: 'k', authType: 'apikey' });
  // This provider has no sign-in to choose against, so no authType is stored with its key.
  expect(changeProvider('deepseek', provider(), 'apiKey', 'k').authType).toBeUndefined();
});

test('a save leaves alone what was not changed here', () => {
  const opened = { a: provider(), b: provider() };
  // Since the settings were opened, a got a new token and c was added. Both must survive a save
  // that only changed b.
  const stored = { a: provider({ oauthAccessToken: 'fresh' }), b: provider(), c: provider() };
  const edited = { a: provider(), b: provider({ apiKey: 'k' }) };
  expect(layChangesOver(stored, opened, edited)).toEqual({ ...stored, b: edited.b });
  // The same object comes back when there is nothing to write.
  expect(layChangesOver(stored, opened, opened)).toBe(stored);
  expect(layChangesOver(defaults, defaults, defaults)).toBe(defaults);
});

test('a save also stores a deletion that could not be, and what was out of date', () => {
  const old = provider({ models: [{ id: 'coder-model', name: 'C' }] });
  const stored = { qwen: old, ...customs(0) };
  const opened = setUpProviders(stored, {});
  // Leaving custom_0 out of the edited table, though it was there on opening, is what marks it as
  // deleted. The qwen entry is unchanged since opening, so its new model id comes from normalising
  // the stored one.
  const saved = layChangesOver(stored, opened, { qwen: opened.qwen! });
  expect(saved).toEqual({ qwen: opened.qwen });
  expect(saved.qwen!.models![0]!.id).toMatch(/^qwen/);
});

test('a first key that is saved is put to use, a second one waits', () => {
  const models = [{ id: 'y', name: 'Y' }];
  // Only anthropic qualifies below: deepseek had its key before, and openai has no model to offer.
  const opened = { anthropic: provider({ models }), deepseek: provider({ apiKey: 'old', models }), openai: provider() };
  const edited = {
    ...opened,
    anthropic: provider({ apiKey: 'new', models }),
    openai: provider({ apiKey: 'new' }), // no model
  };
  const enabledIn = (providers: Providers) => Object.keys(providers).filter(key => providers[key]!.enabled);
  expect(enabledIn(switchOnFirstKeys(opened, edited))).toEqual(['anthropic']);
  // One provider that is enabled and has a key is enough to keep the new keys from enabling
  // anything.
  const other = { custom_0: provider({ enabled: true, apiKey: 'k' }) };
  expect(enabledIn(switchOnFirstKeys(opened, { ...edited, ...other }))).toEqual(['custom_0']);
});

test('the default model is one that an enabled provider has', () => {
  const model = { availableModels: [], defaultModel: 'x', defaultModelProvider: 'deepseek' };
  const models = [{ id: 'y', name: 'Y' }];
  const usable = { custom_0: provider({ enabled: true, models }) };
  expect(keepDefaultModelUsable(model, usable)).toMatchObject({ defaultModel: 'y', defaultModelProvider: 'custom_0' });
  // The id matches but the provider doesn't, so the default moves to the provider that has the
  // model.
  expect(keepDefaultModelUsable({ ...model, defaultModel: 'y' }, usable).defaultModelProvider).toBe('custom_0');
  // Without a stored provider the id alone decides, and the setting is returned untouched.
  const chosen = { ...model, defaultModel: 'y', defaultModelProvider: undefined };
  expect(keepDefaultModelUsable(chosen, usable)).toBe(chosen);
  // No provider is enabled, so there is nothing to replace the default with and it stays.
  expect(keepDefaultModelUsable(model, { custom_0: provider({ models }) })).toBe(model);
  // The account's models are not in this table, so their absence must not replace the default.
  const ofAccount = { ...model, defaultModelProvider: 'crubelai-server' };
  expect(keepDefaultModelUsable(ofAccount, usable)).toBe(ofAccount);
});
