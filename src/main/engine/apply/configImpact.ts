/*
 * Decides how strongly a running gateway must react when settings change. Each classifier compares
 * an old and a new state and passes pairs of reason and changed flag to decide, which keeps the
 * changed ones, gives each its own impact and merges them. The merged decision has the strongest
 * impact and lists each reason once. Comparison works on JSON text with sorted keys, and providers
 * are compared twice, once for secrets and once for everything else, because the two have
 * different impacts.
 */
import { PROVIDER_SECRET_FIELDS } from '@shared/app/appConfig';
import { isRecord, recordOf } from '@shared/json';
import type { ValueOf } from '@shared/valueOf';

/** What a running gateway has to do after a change, from least to most. */
export const OpenClawConfigImpact = {
  None: 'none',
  /** The gateway reloads the file. */
  Sync: 'sync',
  Restart: 'restart',
} as const;
export type OpenClawConfigImpact = ValueOf<typeof OpenClawConfigImpact>;

/**
 * Ranks the impacts so that they can be compared; the strings themselves have no useful order.
 */
const STRENGTH: Record<OpenClawConfigImpact, number> = { none: 0, sync: 1, restart: 2 };

export const OpenClawConfigImpactReason = {
  AppUseSystemProxy: 'app.useSystemProxy',
  AppModelConfig: 'app.model',
  AppProviderConfig: 'app.providers.config',
  AppProviderSecret: 'app.providers.secret',
  CoworkRuntimeConfig: 'cowork.runtime',
  CoworkOpenClawConfig: 'cowork.openclaw',
  CoworkDreamingConfig: 'cowork.dreaming',
  ImConfig: 'im.config',
  ImForceRestart: 'im.forceRestart',
  PluginInstall: 'plugin.install',
  PluginUninstall: 'plugin.uninstall',
  PluginToggle: 'plugin.toggle',
  PluginConfig: 'plugin.config',
  McpConfig: 'mcp.config',
} as const;
export type OpenClawConfigImpactReason = ValueOf<typeof OpenClawConfigImpactReason>;

/** All other reasons require a restart. */
const SYNCED_REASONS: ReadonlySet<string> = new Set<OpenClawConfigImpactReason>([
  OpenClawConfigImpactReason.AppModelConfig,
  OpenClawConfigImpactReason.AppProviderConfig,
  OpenClawConfigImpactReason.CoworkRuntimeConfig,
  OpenClawConfigImpactReason.CoworkOpenClawConfig,
]);

/**
 * Each value is also the end of a plugin reason, because classifyPluginConfigChange builds the
 * reason from it. A new action needs a matching reason, or that function no longer compiles.
 */
export const OpenClawPluginChangeAction = {
  Install: 'install',
  Uninstall: 'uninstall',
  Toggle: 'toggle',
  Config: 'config',
} as const;
export type OpenClawPluginChangeAction = ValueOf<typeof OpenClawPluginChangeAction>;

export interface OpenClawConfigImpactDecision {
  impact: OpenClawConfigImpact;
  reasons: OpenClawConfigImpactReason[];
}

/** GitHub Copilot renews its tokens itself, and the runtime gets them from the compatibility proxy. */
const PROVIDER_WITH_OWN_SECRETS = 'github-copilot';

/**
 * However many of these differ, they give the one reason cowork.openclaw. A field in neither this
 * list nor the next has no impact at all.
 */
const COWORK_SYNC_FIELDS = [
  'executionMode',
  'agentEngine',
  'workingDirectory',
  'skipMissedJobs',
  'openClawHeartbeatEnabled',
  'embeddingEnabled',
  'embeddingProvider',
  'embeddingModel',
  'embeddingLocalModelPath',
  'embeddingVectorWeight',
  'embeddingRemoteBaseUrl',
  'embeddingRemoteApiKey',
];
const COWORK_RESTART_FIELDS = ['dreamingEnabled', 'dreamingFrequency', 'dreamingModel', 'dreamingTimezone'];

/** Returns the same text for equal values, regardless of key order. */
export function createStableConfigFingerprint(value: unknown): string {
  // The replacer sees an object before its members are written, so nested objects are sorted too.
  // Members that are undefined are left out while null is written, so {} and { x: null } differ.
  return JSON.stringify(value, (_, member) =>
    isRecord(member) ? Object.fromEntries(Object.entries(member).sort(([a], [b]) => (a < b ? -1 : 1))) : member,
  );
}

export function mergeImpactDecision(...decisions: OpenClawConfigImpactDecision[]): OpenClawConfigImpactDecision {
  // A Set keeps the order of first appearance, so the reasons stay in the order of the decisions.
  const reasons = [...new Set(decisions.flatMap(decision => decision.reasons))];
  // Also guards the reduce below, which has no initial value and would throw on an empty list.
  if (reasons.length === 0) return { impact: OpenClawConfigImpact.None, reasons };
  const impact = decisions.map(decision => decision.impact).reduce((a, b) => (STRENGTH[b] > STRENGTH[a] ? b : a));
  return { impact, reasons };
}

export function removeImpactDecisionReasons(
  decision: OpenClawConfigImpactDecision,
  reasons: readonly string[],
): OpenClawConfigImpactDecision {
  const remaining = decision.reasons.filter(reason => !reasons.includes(reason));
  // The impact is worked out again from the reasons that are left: without app.useSystemProxy, a
  // restart for proxy and model falls to a sync for app.model. With none left the result is none.
  // If nothing was removed, the caller gets the same object back.
  return remaining.length === decision.reasons.length ? decision : mergeImpactDecision(...remaining.map(because));
}

export function classifyAppConfigChange(previous: unknown, next: unknown): OpenClawConfigImpactDecision {
  const [before, after] = [recordOf(previous), recordOf(next)];
  return decide(
    [
      OpenClawConfigImpactReason.AppUseSystemProxy,
      (before.useSystemProxy === true) !== (after.useSystemProxy === true),
    ],
    [OpenClawConfigImpactReason.AppModelConfig, differ(before.model, after.model)],
    [OpenClawConfigImpactReason.AppProviderSecret, differ(secretsOf(before.providers), secretsOf(after.providers))],
    [OpenClawConfigImpactReason.AppProviderConfig, differ(settingsOf(before.providers), settingsOf(after.providers))],
  );
}

export function classifyCoworkConfigChange(previous: unknown, next: unknown): OpenClawConfigImpactDecision {
  const [before, after] = [recordOf(previous), recordOf(next)];
  // A field missing on both sides counts as unchanged.
  const anyDiffers = (fields: string[]) => fields.some(field => differ(before[field], after[field]));
  return decide(
    [OpenClawConfigImpactReason.CoworkOpenClawConfig, anyDiffers(COWORK_SYNC_FIELDS)],
    [OpenClawConfigImpactReason.CoworkDreamingConfig, anyDiffers(COWORK_RESTART_FIELDS)],
  );
}

/** Compares fingerprints of the IM settings. `previous` is null before the first apply. */
export function classifyImOpenClawConfigChange(
  previous: string | null,
  next: string,
  options: { forceRestart?: boolean } = {},
): OpenClawConfigImpactDecision {
  // Comes before the comparison, so equal fingerprints or a null previous still lead to a restart.
  if (options.forceRestart) return because(OpenClawConfigImpactReason.ImForceRestart);
  return decide([OpenClawConfigImpactReason.ImConfig, previous !== null && previous !== next]);
}

export function classifyPluginConfigChange(action: OpenClawPluginChangeAction): OpenClawConfigImpactDecision {
  return because(`plugin.${action}`);
}

function because(reason: OpenClawConfigImpactReason): OpenClawConfigImpactDecision {
  // A reason that is not listed as synced falls to a restart, so a new one does too until it is
  // added there.
  const impact = SYNCED_REASONS.has(reason) ? OpenClawConfigImpact.Sync : OpenClawConfigImpact.Restart;
  return { impact, reasons: [reason] };
}

function decide(...changes: [OpenClawConfigImpactReason, changed: boolean][]): OpenClawConfigImpactDecision {
  return mergeImpactDecision(...changes.filter(([, changed]) => changed).map(([reason]) => because(reason)));
}

function secretsOf(providers: unknown): unknown {
  if (!isRecord(providers)) return providers;
  // Reduces each provider to its secrets. For example, { a: { apiKey: ' ' }, b: { apiKey: 'k' } }
  // becomes { b: { apiKey: 'k' } }.
  const secrets = Object.entries(providers).map(([id, provider]) => {
    const fields = isRecord(provider) && id !== PROVIDER_WITH_OWN_SECRETS ? provider : {};
    return [id, Object.fromEntries(Object.entries(fields).filter(([field, value]) => isSecret(field, value)))] as const;
  });
  // Providers without secrets are dropped; otherwise adding one to existing providers would look
  // like a changed secret and cause a restart.
  return Object.fromEntries(secrets.filter(([, fields]) => Object.keys(fields).length > 0));
}

function isSecret(field: string, value: unknown): boolean {
  if (!PROVIDER_SECRET_FIELDS.includes(field) || value === null || value === undefined) return false;
  // Trimming serves only to detect blanks. The value is compared as it stands, so added spaces
  // around a key count as a change.
  return typeof value !== 'string' || value.trim() !== '';
}

function settingsOf(providers: unknown): unknown {
  if (!isRecord(providers)) return providers;
  // The provider keeps its entry even if only secrets were in it, so adding or removing a provider
  // shows up here. Secret fields are dropped for all providers, which is why a renewed Copilot
  // token gives no reason.
  const withoutSecrets = (provider: unknown) =>
    isRecord(provider)
      ? Object.fromEntries(Object.entries(provider).filter(([field]) => !PROVIDER_SECRET_FIELDS.includes(field)))
      : provider;
  return Object.fromEntries(Object.entries(providers).map(([id, provider]) => [id, withoutSecrets(provider)]));
}

/**
 * Two missing values are equal, but a missing value and {} are not, so a first empty model counts
 * as a change.
 */
const differ = (a: unknown, b: unknown) => createStableConfigFingerprint(a) !== createStableConfigFingerprint(b);
