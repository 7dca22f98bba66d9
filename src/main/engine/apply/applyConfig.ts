/*
 * Brings one change of the settings to the gateway in the cheapest way that works. The files are
 * written first, then the result, the secrets and the caller's expectation decide between doing
 * nothing, sending the configuration over RPC and a restart. A restart happens at once only if the
 * gateway is running and idle, or if active work is to be ignored; otherwise it is deferred, or
 * skipped when no gateway runs. Calls must not overlap, since they share the files and the
 * manager's state; `ApplyQueue` sees to that.
 */
import fs from 'node:fs';
import { setImmediate } from 'node:timers/promises';
import { gwDiagTs } from '@main/ground/localTime';
import type { McpServers } from '@main/mcp';
import { OpenClawEnginePhase } from '@shared/openclawEngine/records';
import type { AttachedAdapter } from '../attachedAdapter';
import type { OpenClawEngineManager } from '../gateway/manager';
import type { OpenClawConfigApplyOptions, OpenClawConfigApplyResult, OpenClawConfigSync } from '../types';
import type { ConfigDelivery } from './configDelivery';
import { haveSecretsChanged } from './secretChanges';

export interface ApplyDeps {
  manager: OpenClawEngineManager;
  adapter: AttachedAdapter;
  mcpServers: Pick<McpServers, 'refreshResolvedServersCache' | 'clearResolvedServersCache'>;
  configSync: OpenClawConfigSync;
  delivery: ConfigDelivery;
  scheduleDeferredRestart(reason: string): void;
  cancelDeferredRestart(): void;
}

/** Writes the runtime's files and applies them to the gateway, without a restart if possible. */
export async function applyOpenClawConfig(
  deps: ApplyDeps,
  options: OpenClawConfigApplyOptions,
): Promise<OpenClawConfigApplyResult> {
  const { manager, adapter, configSync } = deps;
  const { reason, restartGatewayIfRunning = false, expectedImpact = 'none' } = options;
  const log = (text: string) => console.log(`${gwDiagTs()} config apply: ${text}`);
  log(`start. reason=${reason}, restartGatewayIfRunning=${restartGatewayIfRunning}, expectedImpact=${expectedImpact}`);
  await refreshMcpServers(deps.mcpServers);

  const written = configSync.sync();
  const { changed, bindingsChanged = false, restartImpact = 'none' } = written;
  log(`written. ok=${written.ok}, changed=${changed}, bindings=${bindingsChanged}, restartImpact=${restartImpact}`);
  // After a failed write neither the secrets nor the gateway are touched, so the gateway goes on
  // with what it has.
  if (!written.ok) {
    log(`sync FAILED: ${written.error}`);
    const status = manager.setExternalError(`OpenClaw config sync failed: ${written.error || 'unknown error'}`);
    return { success: false, changed: false, status, error: written.error };
  }
  manager.clearExternalError();

  const secrets = configSync.collectSecretEnvVars();
  // Compared before `setSecretEnvVars` replaces the manager's secrets; afterwards there would be
  // no old values to compare with.
  const secretsChanged = haveSecretsChanged(manager.getConfigPath(), manager.getSecretEnvVars(), secrets);
  manager.setSecretEnvVars(secrets);

  // The caller's `expectedImpact` counts only if the files changed, while the other three are
  // enough alone. With `changed=false` and `expectedImpact='restart'` nothing restarts, but with
  // `restartImpact='restart'` it does.
  const changeNeedsRestart =
    secretsChanged || bindingsChanged || restartImpact === 'restart' || (changed && expectedImpact === 'restart');
  log(`secretsChanged=${secretsChanged}, restart needed=${changeNeedsRestart || restartGatewayIfRunning}`);
  if (!changeNeedsRestart && !restartGatewayIfRunning) {
    // The outcome of the delivery is not passed on: the result is a success even if the delivery
    // fell back to a deferred restart.
    if (changed) await deliver(deps, reason);
    else log('NO RESTART, config unchanged');
    return { success: true, changed };
  }

  // Work that has just been told that the gateway is ready counts as active from the next round of the event loop.
  await setImmediate();
  // Read after the pause, because the phase may have changed while this call was waiting.
  const { phase } = manager.getStatus();
  // A starting gateway may have read the old files already, so restart it if the change requires that.
  const missesStart = phase === OpenClawEnginePhase.Starting && changeNeedsRestart;
  // A starting gateway is skipped if the caller merely asked for a restart, but not if, say, the
  // secrets changed. In phases other than running and starting, the next start picks up the files
  // and secrets.
  if (phase !== OpenClawEnginePhase.Running && !missesStart) {
    log(`RESTART NEEDED but gateway not running (phase=${phase}), skipping`);
    return { success: true, changed: true, status: manager.getStatus() };
  }
  // `ignoreActiveWork` overrides only the check for active work. A gateway that is still starting
  // is deferred in any case.
  if (missesStart || (adapter.hasActiveGatewayWorkloads() && !options.ignoreActiveWork)) {
    log(`RESTART DEFERRED (${missesStart ? 'gateway is starting' : 'active workloads'})`);
    deps.scheduleDeferredRestart(reason);
    return { success: true, changed: true, status: manager.getStatus() };
  }
  return restart(deps, reason);
}

/** Prepared in advance, because the writer is synchronous. */
async function refreshMcpServers(servers: ApplyDeps['mcpServers']): Promise<void> {
  try {
    await servers.refreshResolvedServersCache();
  } catch (error) {
    console.warn('[OpenClaw] getResolvedMcpServers failed (non-fatal):', error);
    // A failed refresh does not stop the apply. The cache is emptied so that the writer does not
    // go on with servers from an earlier refresh.
    servers.clearResolvedServersCache();
  }
}

async function deliver(
  { manager, adapter, delivery, scheduleDeferredRestart }: ApplyDeps,
  reason: string,
): Promise<void> {
  // The phase and the file are read at delivery time, and the client is asked for only once the
  // delivery needs it.
  await delivery.deliverOpenClawConfigToGateway({
    reason,
    gatewayPhase: manager.getStatus().phase,
    readConfigFile: () => fs.readFileSync(manager.getConfigPath(), 'utf8'),
    ensureRpcClient: () => adapter.ensureGatewayRpcClient(),
    scheduleDeferredRestart,
  });
}

async function restart(
  { manager, adapter, cancelDeferredRestart }: ApplyDeps,
  reason: string,
): Promise<OpenClawConfigApplyResult> {
  // This one brings all changes so far.
  cancelDeferredRestart();
  const before = manager.getStatus();
  // Only for the log: "loopback:4000" in the status message gives "4000", and a message without it
  // gives "unknown".
  const port = before.message?.match(/loopback:(\d+)/)?.[1] ?? 'unknown';
  console.log(`${gwDiagTs()} HARD RESTART EXECUTING. reason=${reason}, phase=${before.phase}, port=${port}`);
  await adapter.disconnectGatewayClient();
  await manager.stopGateway();
  const status = await manager.startGateway(`config-sync:${reason}`);
  // The start can also end in another phase without throwing. That is a failure, but `changed`
  // stays true.
  if (status.phase === OpenClawEnginePhase.Running) return { success: true, changed: true, status };
  const error = status.message || 'Failed to restart OpenClaw gateway after config sync.';
  return { success: false, changed: true, status, error };
}
