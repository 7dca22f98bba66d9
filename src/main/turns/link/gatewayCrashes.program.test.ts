import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { BrowserAnnotationAssetStore } from '@main/browser';
import { CoworkStore } from '@main/cowork';
import { OpenClawEngineManager } from '@main/engine/gateway/manager';
import { SubagentMessageStore, SubagentRunStore } from '@main/sync';
import { createTestDatabase } from '@support/database';
import { listGatewayPids } from '@support/gatewayProcesses';
import { noScheduledJobs } from '@support/turns';
import { until } from '@support/until';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { OpenClawRuntimeAdapter } from '../runtimeAdapter';

/** Longer than the first pause of a reconnect, which must not cut them short. */
const PAUSES = [1_000, 1_100, 1_200, 1_300, 1_400];

vi.mock('@main/engine/gateway/automaticRestart', async original => {
  const { AutomaticRestart, ...rest } = await original<typeof import('@main/engine/gateway/automaticRestart')>();
  class QuickRestart extends AutomaticRestart {
    constructor(restart: () => void) {
      super(restart, PAUSES);
    }
  }
  return { ...rest, AutomaticRestart: QuickRestart };
});

let directory: string;
let manager: OpenClawEngineManager;
let adapter: OpenClawRuntimeAdapter;

beforeEach(async () => {
  directory = fs.mkdtempSync(path.join(os.tmpdir(), 'engine-'));
  fs.symlinkSync(path.resolve('vendor/openclaw-runtime/current'), path.join(directory, 'dravik'));
  manager = new OpenClawEngineManager({
    place: {
      platform: process.platform,
      packaged: true,
      app: directory,
      resources: directory,
      userData: path.join(directory, 'data'),
    },
    extensions: { prepareRuntime() {} },
    buildGatewayEnv: async () => ({ PATH: process.env.PATH! }),
    disconnectGatewayClient: () => adapter.disconnectGatewayClient(),
  });
  const db = createTestDatabase();
  adapter = new OpenClawRuntimeAdapter(new CoworkStore(db), manager, {
    appVersion: '1',
    screenshots: new BrowserAnnotationAssetStore(directory),
    subagentRuns: new SubagentRunStore(db),
    subagentMessages: new SubagentMessageStore(db),
    normalizeModelRef: reference => reference,
    getScheduledJobs: () => noScheduledJobs,
    getDefaultCwd: () => directory,
    bridge: { publish() {} },
  });
  await adapter.ensureReady();
});

afterEach(async () => {
  adapter.disconnectGatewayClient();
  await manager.dispose();
  fs.rmSync(directory, { recursive: true, force: true });
});

const generation = () => manager.getGatewayConnectionInfo().generation;
const linked = () => until(() => adapter.getGatewayClient(), 'the link', 10_000);

/** Resolves to the moment when the program has heard of the crash. Its pause begins then. */
function crash(): Promise<number> {
  const heard = new Promise<number>(resolve => {
    const stopListening = manager.onStatus(({ phase }) => {
      if (phase !== 'error') return;
      stopListening();
      resolve(performance.now());
    });
  });
  process.kill(listGatewayPids(directory)[0]!, 'SIGKILL');
  return heard;
}

test('a gateway that crashes whenever it runs comes back later each time, and in the end only for a prompt', async () => {
  for (const [crashes, pause] of PAUSES.entries()) {
    await linked();
    const crashedAt = await crash();
    await until(() => generation() === crashes + 2, 'the next gateway', 10_000);
    expect(performance.now() - crashedAt).toBeGreaterThan(pause - 100);
  }
  await linked();
  await crash();
  await new Promise(resolve => setTimeout(resolve, 2_000));
  expect(manager.getStatus().message).toContain('failed to start after 5 attempts');
  await adapter.ensureReady();
  expect(generation()).toBe(PAUSES.length + 2);
});

test('a gateway that refuses its configuration is asked once', async () => {
  await linked();
  fs.appendFileSync(manager.getConfigPath(), '}');
  await crash();
  await until(() => manager.getStatus().message?.includes('openclaw.json is invalid'), 'the refusal', 10_000);
  const refused = generation();
  await new Promise(resolve => setTimeout(resolve, 2_000));
  expect([generation(), manager.getStatus().message]).toEqual([refused, expect.stringContaining('is invalid')]);
});
