/*
 * Starts a runtime with a scripted model and checks that the adapter reports a heartbeat for as
 * long as it runs, with no session active at its end.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startRuntime } from '@support/runtime';
import { untilDone } from '@support/scriptedModel/untilDone';
import { benchWith } from '@support/turns';
import { until } from '@support/until';
import { expect, onTestFinished, test } from 'vitest';

test('a heartbeat is known from its first event to its last', async () => {
  const config = { agents: { defaults: { heartbeat: { every: '2s' } } } };
  // The scripted answer waits for known.done(), which holds the heartbeat open long enough for the
  // polling below to see it.
  const known = untilDone();
  const runtime = await startRuntime([[known, { text: 'HEARTBEAT_OK' }]], { config });
  onTestFinished(() => runtime.stop());
  const { adapter } = benchWith(runtime);
  onTestFinished(() => adapter.disconnectGatewayClient());
  await adapter.ensureReady();
  const workspace = join(runtime.home, 'workspace');
  mkdirSync(workspace, { recursive: true });
  writeFileSync(join(workspace, 'HEARTBEAT.md'), '- Look at the mail\n');
  expect(adapter.hasHeartbeat()).toBe(false);
  await until(() => adapter.hasHeartbeat(), 'the heartbeat');
  writeFileSync(join(workspace, 'HEARTBEAT.md'), '');
  known.done();
  // Polls, because the end arrives as a later event.
  await until(() => !adapter.hasHeartbeat(), 'its end');
  expect(adapter.getActiveSessionIds()).toEqual([]);
});
