/*
 * Starts the real services on a test main and compares the bridge's table with the channels that
 * got a handler. This catches a member that was added without a handler, and also an entry of the
 * list above the test that has been built in the meantime.
 */
import { type BridgeTable, isMember } from '@shared/bridge/define';
import { bridgeTable } from '@shared/bridge/table';
import { createTestMain } from '@support/main';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startServices } from './services';

/** Members that no service answers yet, `.*` for all of a group. The list only gets shorter: who builds one removes it. */
const STILL_TO_COME = [
  'appUpdate.checkNow',
  'appUpdate.retryDownload',
  'appUpdate.cancelDownload',
  'appUpdate.installReady',
  'appUpdate.getCompletedUpdate',
  'asr.*',
  'cowork.cancelMediaTask',
  'dingtalk.*',
  'feishu.*',
  'htmlShare.*',
  'im.*',
  'localWebServices.*',
  'media.*',
  'shareDeployment.*',
  'sites.*',
  'skin.apply',
  'skin.bindTheme',
  'skin.deactivate',
  'skin.delete',
];

/**
 * Walks the nested table and joins the names with dots, so a member `b` in group `a` becomes
 * "a.b". Members that are neither requests nor notices are left out, as no handler is expected for
 * them.
 */
function pathsOf(table: BridgeTable, path = ''): { path: string; channel: string }[] {
  return Object.entries(table).flatMap(([name, entry]) => {
    if (!isMember(entry)) return pathsOf(entry, `${path}${name}.`);
    return entry.kind === 'request' || entry.kind === 'notice' ? [{ path: path + name, channel: entry.channel }] : [];
  });
}

test('every member of the bridge has a handler, or is still to come', async () => {
  for (const method of ['log', 'info', 'debug', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
  const { main, handled, stop } = await createTestMain();
  onTestFinished(stop);
  startServices(main);

  const members = pathsOf(bridgeTable);
  // For "asr.*" the slice keeps the dot, giving "asr.", so a group whose name merely begins with
  // "asr" does not match.
  const expected = members.filter(({ path }) =>
    STILL_TO_COME.some(name => path === name || (name.endsWith('.*') && path.startsWith(name.slice(0, -1)))),
  );
  const unanswered = members.filter(({ channel }) => !handled(channel));
  // Both lists are filtered from `members` and so share its order. Paths are compared because they
  // name the missing member in the test's output.
  expect(unanswered.map(({ path }) => path)).toEqual(expected.map(({ path }) => path));
});
