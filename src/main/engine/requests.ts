import type { MainBridge } from '@main/bridge';
import { failure } from '@main/ground/failure';
import { gwDiagTs } from '@main/ground/localTime';
import { isRecord } from '@shared/json';
import { BrowserIpc, OpenClawEngineIpc, OpenClawSessionPolicyIpc } from '@shared/openclawEngine/channels';
import { OpenClawEnginePhase, type OpenClawEngineStatus } from '@shared/openclawEngine/records';
import { testBrowser } from './browserDiagnostic';
import type { Engine } from './engine';
import { loadOpenClawSessionPolicyConfig, saveOpenClawSessionPolicyConfig } from './sessionPolicy';
import { SingleFlight } from './singleFlight';

export interface Settings {
  get(key: string): unknown;
  set(key: string, value: unknown): void;
}

/** A stopped gateway is no failure: it starts when there is work. */
function answerStatus(status: OpenClawEngineStatus) {
  const success = status.phase === OpenClawEnginePhase.Running || status.phase === OpenClawEnginePhase.Ready;
  return { success, status, ...(!success && status.message && { error: status.message }) };
}

/** Answers what the windows ask of the engine. Nothing fails across the bridge. */
export function registerEngineRequests(bridge: MainBridge, engine: Engine, settings: Settings): void {
  const manager = engine.getOpenClawEngineManager();
  const restart = new SingleFlight<OpenClawEngineStatus>();

  bridge.registerHandler(OpenClawEngineIpc.GetStatus, () => ({ success: true, status: manager.getStatus() }));
  bridge.registerHandler(OpenClawEngineIpc.Install, async () =>
    answerStatus(await engine.bootstrapOpenClawEngine({ reason: 'install' })),
  );
  bridge.registerHandler(OpenClawEngineIpc.RetryInstall, async () =>
    answerStatus(await engine.bootstrapOpenClawEngine({ reason: 'retry-install', forceReinstall: true })),
  );
  bridge.registerHandler(OpenClawEngineIpc.RepairGatewayState, () => engine.repairOpenClawGatewayState());

  bridge.registerHandler(OpenClawEngineIpc.RestartGateway, async () => {
    const log = (text: string) => console.log(`${gwDiagTs()} IPC ${OpenClawEngineIpc.RestartGateway}: ${text}`);
    log('manual restart requested from renderer');
    if (restart.current) log('restart already in progress, joining existing promise');
    try {
      return answerStatus(await restart.run(() => manager.restartGateway('ipc-manual')));
    } catch (error) {
      return { ...failure(error, 'Failed to restart OpenClaw gateway'), status: manager.getStatus() };
    }
  });

  bridge.registerHandler(BrowserIpc.Test, async (_event, options: unknown) => {
    const profile = isRecord(options) && typeof options.profile === 'string' ? options.profile : undefined;
    return testBrowser(manager, profile);
  });

  bridge.registerHandler(OpenClawSessionPolicyIpc.Get, () => ({
    success: true,
    config: loadOpenClawSessionPolicyConfig(settings),
  }));
  bridge.registerHandler(OpenClawSessionPolicyIpc.Set, (_event, policy: unknown) => {
    try {
      const config = saveOpenClawSessionPolicyConfig(settings, policy);
      void engine.syncOpenClawConfig({ reason: 'session-policy-change' });
      return { success: true, config };
    } catch (error) {
      return failure(error, 'Failed to store the session policy');
    }
  });
}
