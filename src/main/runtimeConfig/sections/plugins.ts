/*
 * Builds the plug-in section of the runtime's configuration from the section already in the file
 * and the application's current state. Fields that are not set here pass through, while the allow
 * list, the memory slot and the entries are worked out again. The entries and the allow list are
 * built separately from the same facts, so a plug-in that depends on a condition, such as the one
 * for model compatibility, has to be handled in both. Building the entries also moves texts from
 * user plug-in settings to `secrets`, so its variables have to be read afterwards.
 */
import { recordOf } from '@shared/json';
import {
  ASK_USER_PLUGIN_ID,
  MEDIA_GENERATION_PLUGIN_ID,
  OPENCLAW_MEMORY_CORE_PLUGIN_ID,
  OPENCLAW_MODEL_COMPAT_PLUGIN_ID,
  type OpenClawConfig,
  type OpenClawProviderConfig,
} from '@shared/runtime';
import type { ModelCompatibility } from '../compatibility/ownership';
import { envPlaceholder } from '../providers/descriptors';
import { isDashScopeUrl } from '../providers/endpoints';
import type { ConfigSources } from '../types';
import type { UserSecrets } from '../userSecrets';

const BUNDLED_BROWSER_PLUGIN_ID = 'browser';
const MEDIA_REQUEST_TIMEOUT_MS = 150_000;

/** Removed unless they are needed, because the runtime refuses entries of missing plug-ins. */
const DROPPED_PLUGIN_IDS = [
  'dingtalk',
  'openclaw-yavi-channel',
  'sorvex-email',
  'qwen-portal-auth',
  'openclaw-qqbot',
  OPENCLAW_MODEL_COMPAT_PLUGIN_ID,
];

type PluginEntries = Record<string, { enabled?: boolean; config?: Record<string, unknown> }>;

export interface PluginFacts {
  /** The section in the current file, to which the runtime adds fields. */
  existing: Record<string, unknown>;
  providers: Record<string, OpenClawProviderConfig>;
  compatibility: ModelCompatibility;
  secrets: UserSecrets;
}

export function buildPluginsSection(
  sources: ConfigSources,
  facts: PluginFacts,
): NonNullable<OpenClawConfig['plugins']> {
  const { existing } = facts;
  const { extensions } = sources;
  const paths = [extensions.findBundledExtensionsDir(), extensions.findThirdPartyExtensionsDir()];
  const found = paths.filter(directory => directory !== null);
  // `existing` comes first so that the fields below win over it. If no extension directory is
  // found, `load` is not set here and the old one stays.
  return {
    ...existing,
    ...(found.length && { load: { paths: found } }),
    allow: buildAllowList(sources, facts),
    deny: [],
    slots: { ...recordOf(existing.slots), memory: OPENCLAW_MEMORY_CORE_PLUGIN_ID },
    entries: buildEntries(sources, facts),
  };
}

function buildEntries(sources: ConfigSources, { existing, providers, compatibility, secrets }: PluginFacts) {
  const { extensions } = sources;
  const entries: PluginEntries = {};
  // Replaces the whole entry and merges nothing, so settings that should survive have to be passed
  // in.
  const enable = (id: string, config?: Record<string, unknown>) => {
    entries[id] = { enabled: true, ...(config && { config }) };
  };

  enable(BUNDLED_BROWSER_PLUGIN_ID);
  entries.qqbot = { enabled: false };
  if (extensions.hasBundledOpenClawExtension(ASK_USER_PLUGIN_ID)) {
    enable(ASK_USER_PLUGIN_ID, callbackConfig(sources.getAskUserCallbackUrl()));
  }
  if (extensions.hasBundledOpenClawExtension(MEDIA_GENERATION_PLUGIN_ID)) {
    const callback = callbackConfig(sources.getMediaCallbackUrl());
    enable(MEDIA_GENERATION_PLUGIN_ID, callback && { ...callback, requestTimeoutMs: MEDIA_REQUEST_TIMEOUT_MS });
  }
  if (compatibility.required) {
    enable(OPENCLAW_MODEL_COMPAT_PLUGIN_ID, { modelProfiles: compatibility.modelProfiles });
  }
  const qwenPortal = extensions.resolveOpenClawExtensionPluginId('qwen-portal-auth');
  if (qwenPortal && Object.values(providers).some(({ baseUrl }) => isDashScopeUrl(baseUrl))) enable(qwenPortal);
  if (extensions.hasRuntimeBundledOpenClawExtension('xai')) enable('xai');
  // Runs after the program's own entries, so a user plug-in with the same id replaces them, but
  // before `acpx` and the memory plug-in, which the user's entries therefore cannot switch.
  for (const { pluginId, enabled, config } of sources.getUserPlugins()) {
    const hasConfig = config && Object.keys(config).length > 0;
    // The plug-in id is part of the place, so equal setting names in two plug-ins get different
    // variables.
    entries[pluginId] = { enabled, ...(hasConfig && { config: secrets.conceal(config, 'plugin', pluginId) }) };
  }
  // When it starts, it waits for a process that never responds.
  entries.acpx = { enabled: false };

  const found = recordOf(existing.entries) as PluginEntries;
  // An entry from the user's plug-ins counts before the one in the file, even if it has no
  // `config`. In that case `dreaming` is the only setting left.
  const { config } = entries[OPENCLAW_MEMORY_CORE_PLUGIN_ID] ?? found[OPENCLAW_MEMORY_CORE_PLUGIN_ID] ?? {};
  enable(OPENCLAW_MEMORY_CORE_PLUGIN_ID, { ...config, dreaming: buildDreaming(sources.getCoworkConfig()) });
  // Keep the order of the file, because a new order would count as a change.
  const kept = Object.entries(found).filter(([id]) => id in entries || !DROPPED_PLUGIN_IDS.includes(id));
  // Ids from the file hold their position and get the new values, and new ids follow. With b and a
  // in the file and a and c built here, the order is b, a, c.
  return { ...Object.fromEntries(kept), ...entries };
}

const callbackConfig = (callbackUrl: string | null) =>
  callbackUrl ? { callbackUrl, secret: envPlaceholder('CRUBEL_MCP_BRIDGE_SECRET') } : undefined;

function buildDreaming({ dreamingEnabled, dreamingFrequency }: ReturnType<ConfigSources['getCoworkConfig']>) {
  return dreamingEnabled ? { enabled: true, frequency: dreamingFrequency || '0 3 * * *' } : { enabled: false };
}

/** If this list is not empty, only plug-ins in it are loaded. */
function buildAllowList(sources: ConfigSources, { existing, compatibility }: PluginFacts): string[] {
  const kept = Array.isArray(existing.allow) ? existing.allow : [];
  // The compatibility plug-in is taken out of the old list and added again only if it is required,
  // so it disappears when it is no longer needed.
  const allowed = new Set<string>([
    ...kept.filter(id => typeof id === 'string' && id && id !== OPENCLAW_MODEL_COMPAT_PLUGIN_ID),
    BUNDLED_BROWSER_PLUGIN_ID,
    OPENCLAW_MEMORY_CORE_PLUGIN_ID,
    ...(sources.extensions.hasRuntimeBundledOpenClawExtension('xai') ? ['xai'] : []),
    ...(compatibility.required ? [OPENCLAW_MODEL_COMPAT_PLUGIN_ID] : []),
    ...sources.getUserPlugins().flatMap(({ pluginId, enabled }) => (enabled ? [pluginId] : [])),
  ]);
  return [...allowed].sort();
}
