import { gwDiagTs } from '@main/ground/localTime';
import type { AppSettings, Settings } from '@main/storage';
import { normalizeBrowserWebAccessConfig } from '@shared/browser';
import { OpenClawEnginePhase } from '@shared/openclawEngine/records';
import {
  classifyAppConfigChange,
  OpenClawConfigImpact,
  OpenClawConfigImpactReason,
  removeImpactDecisionReasons,
} from './apply/configImpact';
import type { ApplyProxyPreference } from './environment/proxyPreference';
import type { OpenClawConfigApplyOptions, OpenClawConfigApplyResult } from './types';

const PROXY_REASON = OpenClawConfigImpactReason.AppUseSystemProxy;

/** The parts of the engine that depend on the settings. */
export interface EngineSettings {
  getPhase(): string;
  syncOpenClawConfig(
    options: OpenClawConfigApplyOptions,
  ): Promise<Pick<OpenClawConfigApplyResult, 'success' | 'error'>>;
}

const usesSystemProxy = (settings: AppSettings) => settings.useSystemProxy === true;

/**
 * Applies changes of the settings to the proxy and the runtime. Resolves when the first proxy is known, because child
 * processes inherit it.
 */
export function followSettings(
  settings: Settings,
  engine: EngineSettings,
  applyProxyPreference: ApplyProxyPreference,
): Promise<void> {
  const proxyApplied = applyProxyPreference(usesSystemProxy(settings.get()));
  settings.follow(usesSystemProxy, (now, before) => {
    console.log(`${gwDiagTs()} proxy setting changed: ${before} -> ${now}, will restart gateway if running`);
    void changeProxy(now, applyProxyPreference, engine);
  });
  settings.followWindow(
    config => config,
    (now, before) => bringToRuntime(before, now, engine),
  );
  return proxyApplied;
}

async function changeProxy(useSystemProxy: boolean, apply: ApplyProxyPreference, engine: EngineSettings) {
  await apply(useSystemProxy);
  if (engine.getPhase() !== OpenClawEnginePhase.Running) return;
  const result = await engine.syncOpenClawConfig({ reason: 'system-proxy-changed', restartGatewayIfRunning: true });
  if (!result.success) console.error('[OpenClaw] Failed to sync config after system proxy change:', result.error);
}

/** Treats missing providers as an empty list, or the first settings of a new user would restart the gateway. */
const withProviders = (config: AppSettings) => ({ providers: {}, ...config });

async function bringToRuntime(previous: AppSettings, next: AppSettings, engine: EngineSettings) {
  const browserAccess = (config: AppSettings) =>
    JSON.stringify(normalizeBrowserWebAccessConfig(config.browserWebAccess));
  const browserAccessChanged = browserAccess(previous) !== browserAccess(next);

  const decision = classifyAppConfigChange(withProviders(previous), withProviders(next));
  if (decision.reasons.includes(PROXY_REASON) && engine.getPhase() === OpenClawEnginePhase.Running) {
    console.log('[OpenClaw] Deferred app_config sync to the system proxy watcher.');
    return;
  }
  const { impact } = removeImpactDecisionReasons(decision, [PROXY_REASON]);
  if (impact === OpenClawConfigImpact.None && !browserAccessChanged) return;

  const result = await engine.syncOpenClawConfig({
    reason: 'app-config-change',
    // The gateway takes new browser settings while it runs, so a blocked host is out of reach at once.
    restartGatewayIfRunning: impact === OpenClawConfigImpact.Restart,
  });
  if (!result.success) console.error('[OpenClaw] Failed to sync config after app_config update:', result.error);
}
