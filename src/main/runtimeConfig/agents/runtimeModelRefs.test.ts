import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { ApiConfigResolver } from '@main/providers/apiConfigResolver';
import { CoworkOpenAICompatProxy } from '@main/providers/compatProxy';
import { ServerModels } from '@main/providers/serverModels';
import { SIGNED_OUT } from '@support/signedOut';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { RuntimeModelRefs } from './runtimeModelRefs';

const directory = fs.mkdtempSync(path.join(os.tmpdir(), 'model-refs-'));
const configPath = path.join(directory, 'openclaw.json');
afterAll(() => fs.rmSync(directory, { recursive: true, force: true }));

const provider = (...models: string[]) => ({
  enabled: true,
  apiKey: 'key',
  baseUrl: 'https://api.example.com/v1',
  apiFormat: 'openai',
  models: models.map(id => ({ id, name: id })),
});

const serverModels = new ServerModels();
let settings: unknown;
let refs: RuntimeModelRefs;

beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {});
  settings = {
    model: { defaultModel: 'both', defaultModelProvider: 'gemini' },
    providers: { gemini: provider('both', 'own'), custom_0: provider('both', 'a/b') },
  };
  serverModels.updateServerModelMetadata([{ modelId: 'plan' }, { modelId: 'own' }]);
  const apiConfig = new ApiConfigResolver(
    { get: () => settings },
    SIGNED_OUT,
    serverModels,
    new CoworkOpenAICompatProxy(fetch, SIGNED_OUT.copilot),
  );
  refs = new RuntimeModelRefs({
    apiConfig,
    surroundings: {
      proxies: { getOpenClawTokenProxyPort: () => null, getCoworkOpenAICompatProxyBaseURL: () => null },
      catalog: { resolveOpenClawCatalogModelMaxTokens: () => undefined },
    },
    getEnterprisePrimaryModel: () => '',
    getConfigPath: () => configPath,
    getSession: id => ({ modelOverride: id === 'overridden' ? 'custom_0/plan' : '', agentId: id }),
    getAgent: id => (id === 'planner' ? { model: 'plan' } : null),
  });
});

test('names models as the configuration does', () => {
  expect(refs.resolveDefaultAgentModelRef()).toBe('google/both');
  expect(refs.buildAvailableOpenClawProviders()).toEqual({
    google: ['both', 'own'],
    custom_0: ['both', 'a/b'],
    'crubelai-server': ['plan', 'own'],
  });
  settings = {};
  expect(refs.resolveDefaultAgentModelRef()).toBe('');
});

test.each([
  [' plan ', 'crubelai-server/plan'],
  ['both', 'both'],
  ['own', 'own'],
  ['unknown', 'unknown'],
  ['custom_0/a/b', 'custom_0/a/b'],
  [' ', ''],
])('%j is normalised to %j', (reference, expected) => expect(refs.normalizeOpenClawModelRef(reference)).toBe(expected));

test('tells the models of the account', () => {
  expect(refs.isCrubelaiServerModelRef('crubelai-server/never-seen')).toBe(true);
  expect(refs.isCrubelaiServerModelRef('plan')).toBe(true);
  expect(refs.isCrubelaiServerModelRef('google/plan')).toBe(false);
  expect(refs.isCrubelaiServerModelRef('')).toBe(false);
  expect(refs.shouldRefreshServerQuotaForSession('planner')).toBe(true);
  expect(refs.shouldRefreshServerQuotaForSession('overridden')).toBe(false);
  expect(refs.shouldRefreshServerQuotaForSession('plain')).toBe(false);
});

test('looks into the written file for the models of the account', () => {
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  expect(refs.openClawConfigHasServerModels([' '])).toBe(true);
  expect(refs.openClawConfigHasServerModels(['plan'])).toBe(false);
  fs.writeFileSync(configPath, '{"models":{"providers":{"crubelai-server":{"models":[{"id":"plan"},{"id":7}]}}}}');
  expect(refs.openClawConfigHasServerModels(['plan'])).toBe(true);
  expect(refs.openClawConfigHasServerModels(['plan', 'new'])).toBe(false);
});
