/*
 * Connects the windows' requests to the engine, the browser control and the session policy.
 * Handlers given to `answer` build their whole reply themselves, while those given to `handle`
 * come with a text for the case of failure. Requests that start the gateway reply with its status,
 * shaped by `answerStatus`, so a window learns the phase even when the start did not succeed.
 */
import type { MainBridge } from '@main/bridge';
import { failure } from '@main/ground/failure';
import { gwDiagTs } from '@main/ground/localTime';
import { isRecord } from '@shared/json';
import { browser, engine as engineMembers, sessionPolicy } from '@shared/openclawEngine/bridge';
import { OpenClawEnginePhase, type OpenClawEngineStatus } from '@shared/openclawEngine/records';
import { createBrowserControlClient, testBrowser } from './browserDiagnostic';
import type { Engine } from './engine';
import { loadOpenClawSessionPolicyConfig, saveOpenClawSessionPolicyConfig } from './sessionPolicy';
import { SingleFlight } from './singleFlight';

/**
 * Values come back as `unknown`, so whoever reads one must check its shape, as the session policy
 * does.
 */
export interface StoredValues {
  get(key: string): unknown;
  set(key: string, value: unknown): void;
}

/** Treats a stopped gateway as a success, because it starts when it is needed. */
function answerStatus(status: OpenClawEngineStatus) {
  const success = status.phase === OpenClawEnginePhase.Running || status.phase === OpenClawEnginePhase.Ready;
  // `error` appears only on failure and only with a message that is not empty. A message that
  // accompanies a running gateway stays inside `status`.
  return { success, status, ...(!success && status.message && { error: status.message }) };
}

/** Handles the windows' requests about the engine. */
export function registerEngineRequests({ answer, handle }: MainBridge, engine: Engine, settings: StoredValues): void {
  const manager = engine.getOpenClawEngineManager();
  // Shared by all calls of the handler below, so requests that arrive during a restart join it
  // instead of starting another.
  const restart = new SingleFlight<OpenClawEngineStatus>();

  answer(engineMembers.getStatus, () => ({ success: true, status: manager.getStatus() }));
  answer(engineMembers.install, async () => answerStatus(await engine.bootstrapOpenClawEngine({ reason: 'install' })));
  answer(engineMembers.retryInstall, async () =>
    answerStatus(await engine.bootstrapOpenClawEngine({ reason: 'retry-install', forceReinstall: true })),
  );
  answer(engineMembers.repairGatewayState, () => engine.repairOpenClawGatewayState());

  answer(engineMembers.restartGateway, async () => {
    const log = (text: string) => console.log(`${gwDiagTs()} IPC ${engineMembers.restartGateway.channel}: ${text}`);
    log('manual restart requested from renderer');
    // Only writes the log line; the joining itself happens in `restart.run`. The check must come
    // first, because `run` sets `current`.
    if (restart.current) log('restart already in progress, joining existing promise');
    try {
      return answerStatus(await restart.run(() => manager.restartGateway('ipc-manual')));
    } catch (error) {
      // If a shared restart fails, each waiting request gets here and builds its own reply, with
      // the status as it is by then.
      return { ...failure(error, 'Failed to restart OpenClaw gateway'), status: manager.getStatus() };
    }
  });

  const control = createBrowserControlClient(manager);
  // The cast checks nothing; the reply's fields are passed on as they arrive.
  const ask = async (path: string, options?: RequestInit) => (await control(path, options)) as Record<string, unknown>;
  const failed = "The agent's browser did not answer";
  handle(browser.getStatus, failed, () => ask('/status'));
  handle(browser.listProfiles, failed, () => ask('/profiles'));
  handle(browser.resetProfile, failed, () => ask('/reset-profile', { method: 'POST' }));
  answer(browser.test, (options: unknown) => {
    // The options come from a window unchecked. Anything but a string profile becomes undefined,
    // and the test runs without a named profile.
    const profile = isRecord(options) && typeof options.profile === 'string' ? options.profile : undefined;
    return testBrowser(manager, profile);
  });

  answer(sessionPolicy.get, () => ({ success: true, config: loadOpenClawSessionPolicyConfig(settings) }));
  handle(sessionPolicy.set, 'Failed to store the session policy', policy => {
    // The reply holds what was really stored, which is the default if the window sent an unknown
    // value.
    const config = saveOpenClawSessionPolicyConfig(settings, policy);
    // Not awaited, so the window gets its reply without waiting for the gateway's configuration,
    // and the outcome of the sync is not part of it.
    void engine.syncOpenClawConfig({ reason: 'session-policy-change' });
    return { config };
  });
}
