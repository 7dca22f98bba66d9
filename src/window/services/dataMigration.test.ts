/*
 * Checks the outcomes of backing up and restoring against a fake bridge, and the texts for backup
 * sizes. The state of the tested module is shared by all tests of this file, so a run that is left
 * unfinished in one test blocks the later ones.
 */
import { installTestBridge } from '@support/windowBridge';
import { expect, test } from 'vitest';
import { backUpData, restoreData } from './dataMigration';
import { formatBackupSize } from './formatBackupSize';

const archive = { canceled: false, path: '/home/备份.tar.gz', sizeBytes: 12 };

test.each([
  ['says that it is done', { success: true, ...archive }, { success: true, message: /Keep the file safe/ }],
  ['gives the reason of a failure', { success: false, error: 'No room' }, { success: false, message: /^No room$/ }],
  [
    'has a text for a failure without a reason',
    { success: false },
    { success: false, message: /could not be backed up/ },
  ],
])('a backup %s', async (_, answer, { success, message }) => {
  installTestBridge({ 'openclaw:dataMigration:backup': () => answer });
  expect(await backUpData()).toEqual({ success, message: expect.stringMatching(message) });
});

test('a cancelled backup has nothing to say, and a second one does not begin beside the first', async () => {
  const { calls } = installTestBridge({ 'openclaw:dataMigration:backup': () => ({ success: true, canceled: true }) });
  // The first call marks itself as running before it waits for anything, so the other two return
  // at once; the first returns undefined as well, because it was cancelled.
  expect(await Promise.all([backUpData(), backUpData(), restoreData()])).toEqual([undefined, undefined, undefined]);
  expect(calls.filter(({ channel }) => channel.startsWith('openclaw:dataMigration'))).toHaveLength(1);
});

test('a refused restore can be tried again, one that restarts the program cannot', async () => {
  const answers = [
    { success: false, scheduledRestart: false, error: 'Damaged' },
    { success: true, canceled: true },
    { success: true, scheduledRestart: true },
  ];
  // Each request takes the next answer. The fourth call must not send one, since the announced
  // restart keeps the work running; backups and restores stay blocked from here on, so tests of
  // them belong above.
  installTestBridge({ 'openclaw:dataMigration:restore': () => answers.shift() });
  expect(await restoreData()).toEqual({ success: false, message: 'Damaged' });
  expect(await restoreData()).toBeUndefined();
  expect(await restoreData()).toMatchObject({ success: true });
  expect(await restoreData()).toBeUndefined();
  expect(answers).toEqual([]);
});

// GB is the largest unit, so 2 * 1024 ** 4 bytes stay at 2048.0 GB. Whole bytes have no decimals.
test.each([
  [0, ''],
  [Number.NaN, ''],
  [512, '512 B'],
  [1023, '1023 B'],
  [1536, '1.5 KB'],
  [1024 ** 2, '1.0 MB'],
  [2 * 1024 ** 4, '2048.0 GB'],
])('%d bytes are shown as "%s"', (bytes, text) => {
  expect(formatBackupSize(bytes)).toBe(text);
});
