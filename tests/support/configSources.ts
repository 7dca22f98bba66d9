/*
 * Makes a complete set of sources for the writer of the runtime's configuration, without a running
 * application. The model settings and the cowork record are plain objects, while the resolver and
 * the proxy that work on them are the real classes. Everything is tied to the `root` that the
 * caller gives, and `change` replaces single members at the end.
 */
import path from 'node:path';
import { ApiConfigResolver } from '@main/providers/apiConfigResolver';
import { CoworkOpenAICompatProxy } from '@main/providers/compatProxy';
import { ServerModels } from '@main/providers/serverModels';
import type { ConfigSources } from '@main/runtimeConfig/types';
import type { CoworkAgent, CoworkConfig } from '@shared/cowork/records';
import { SIGNED_OUT } from './signedOut';

/**
 * `more` is spread last and so wins over every default. `isDefault` is worked out from the `id`
 * argument: true for `main`, false for `helper`.
 */
const agent = (id: string, more: Partial<CoworkAgent> = {}): CoworkAgent => ({
  id,
  name: id,
  description: '',
  systemPrompt: '',
  identity: '',
  model: '',
  workingDirectory: '',
  icon: '',
  skillIds: [],
  subagentAllowAgentIds: [],
  enabled: true,
  pinned: false,
  isDefault: id === 'main',
  pinOrder: null,
  sortOrder: null,
  source: 'custom',
  presetId: '',
  createdAt: 0,
  updatedAt: 0,
  ...more,
});

/** An application's state as the writer of the runtime's configuration finds it, with a bit of everything in it. */
export function sampleSources(root: string, change: Partial<ConfigSources> = {}) {
  // The providers cover both API formats, a model with parameters of its own and one that takes
  // images. The loose type of the record lets a test add or remove providers under any name.
  const settings = {
    model: { defaultModel: 'deepseek-v4-flash', defaultModelProvider: 'deepseek' },
    providers: {
      deepseek: {
        enabled: true,
        apiKey: 'sk-deepseek',
        baseUrl: 'https://api.deepseek.com/v1',
        apiFormat: 'openai',
        models: [
          { id: 'deepseek-v4-flash', name: 'Flash' },
          { id: 'deepseek-v4-pro', name: 'Pro', customParams: { temperature: 0.2 } },
        ],
      },
      custom_0: {
        enabled: true,
        apiKey: 'sk-relay',
        baseUrl: 'https://relay.example.com',
        apiFormat: 'anthropic',
        models: [{ id: 'claude-sonnet-4.6', name: 'Sonnet', supportsImage: true }],
      },
      ollama: {
        enabled: true,
        apiKey: '',
        baseUrl: 'http://127.0.0.1:11434/v1',
        apiFormat: 'openai',
        models: [{ id: 'small', name: 'Small' }],
      },
    } as Record<string, any>,
  };
  const cowork = {
    workingDirectory: '/projects',
    systemPrompt: 'Work with care.',
    executionMode: 'local',
    embeddingEnabled: false,
    dreamingEnabled: false,
    skipMissedJobs: false,
    openClawHeartbeatEnabled: true,
  } as CoworkConfig;
  // One proxy serves twice: the resolver gets it here, and `proxies` is the same object, since
  // `Object.assign` adds its method in place and makes no copy.
  const proxy = new CoworkOpenAICompatProxy(fetch, SIGNED_OUT.copilot);
  const stateDir = path.join(root, 'state');
  const sources: ConfigSources = {
    engineManager: {
      getBaseDir: () => root,
      getStateDir: () => stateDir,
      getConfigPath: () => path.join(stateDir, 'openclaw.json'),
      getDesiredVersion: () => '1.0.0',
      getGatewayToken: () => 'gateway-token',
      getStatus: () => ({ phase: 'ready', version: '1.0.0', canRetry: false, gatewayPort: null, gatewayHttpUrl: null }),
    },
    // One server for each of two transports: a command with its environment, and an address with
    // headers. The secrets in this sample all differ, so a value that turns up in the output can
    // be traced to its source. The space in the second name tests whatever turns names into keys.
    getResolvedMcpServers: () => [
      {
        name: 'files',
        transportType: 'stdio',
        command: 'node',
        args: ['server.mjs'],
        env: { TOKEN: 'mcp-secret', CRUBELAI_HOME: '/x' },
      },
      {
        name: 'team wiki',
        transportType: 'http',
        url: 'https://wiki.example.com/mcp',
        headers: { Authorization: 'Bearer wiki-secret' },
      },
    ],
    getAskUserCallbackUrl: () => 'http://127.0.0.1:4100/askuser',
    getMediaCallbackUrl: () => 'http://127.0.0.1:4100/media-generation/tool',
    getMcpBridgeSecret: () => 'bridge-secret',
    userData: root,
    runtimeRoots: [],
    extensions: {
      // Each extension counts as bundled with the program, but none as bundled with the runtime.
      hasBundledOpenClawExtension: () => true,
      hasRuntimeBundledOpenClawExtension: () => false,
      resolveOpenClawExtensionPluginId: () => null,
      findBundledExtensionsDir: () => '/program/third-party-extensions',
      findThirdPartyExtensionsDir: () => path.join(root, 'third-party-extensions'),
    },
    apiConfig: new ApiConfigResolver({ get: () => settings }, SIGNED_OUT, new ServerModels(), proxy),
    proxies: Object.assign(proxy, { getOpenClawTokenProxyPort: () => null }),
    systemProxy: { isSystemProxyEnabled: () => false, getActiveSystemProxyUrl: () => null },
    // Hands out the same object at each call, so a later change to it is seen by the next reader.
    getCoworkConfig: () => cowork,
    // `helper` names the model `small`, which only `ollama` lists. The last id tests paths: joined
    // to `/r/state`, `../escape` gives `/r/escape`, outside the folder.
    getAgents: () => [agent('main'), agent('helper', { model: 'small', systemPrompt: 'Help.' }), agent('../escape')],
    getBrowserWebAccessConfig: () => undefined,
    mergeEnterpriseConfig: config => config,
    getEnterpriseSecrets: () => ({}),
    isEnterprise: () => false,
    // 43,200 minutes are 30 days.
    getSessionConfig: () => ({ dmScope: 'per-account-channel-peer', reset: { mode: 'idle', idleMinutes: 43_200 } }),
    getSkillsList: () => [{ id: 'writer', enabled: false }],
    getUserPlugins: () => [
      { pluginId: 'weather', enabled: true, config: { key: 'plugin-secret', places: ['Berlin'] } },
    ],
    buildScheduledTaskEnginePrompt: () => '',
    ...change,
  };
  // `settings` and `cowork` are the objects that the sources read, so a test can alter them after
  // this call. That no longer works for a source that `change` has replaced.
  return { sources, settings, cowork };
}
