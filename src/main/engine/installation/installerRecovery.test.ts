/*
 * Runs the recovery on real tar archives and checks its result, its progress reports, the marker
 * and whether the archive is still there. `pack` makes the archive in the resources directory, and
 * `recover` unpacks it there and gathers the reports in `progress`. That array is shared by the
 * tests and emptied before each one.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { create } from 'tar';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type RecoveryProgress, recoverInstallerResourcesFromTar } from './installerRecovery';

const MEGABYTE = 1024 * 1024;

let resources: string;
let archive: string;
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  resources = fs.mkdtempSync(path.join(os.tmpdir(), 'resources-'));
  archive = path.join(resources, 'win-resources.tar');
  onTestFinished(() => fs.rmSync(resources, { recursive: true }));
});

/** Packs files of these sizes. */
async function pack(sizes: Record<string, number>) {
  // Packs from a directory of its own, so that none of the files is in the resources before the
  // recovery.
  const source = fs.mkdtempSync(path.join(os.tmpdir(), 'source-'));
  for (const [name, size] of Object.entries(sizes)) {
    fs.mkdirSync(path.dirname(path.join(source, name)), { recursive: true });
    fs.writeFileSync(path.join(source, name), '');
    // Lengthens the empty file to its size, which needs no buffer of many megabytes.
    fs.truncateSync(path.join(source, name), size);
  }
  await create({ file: archive, cwd: source }, Object.keys(sizes));
  fs.rmSync(source, { recursive: true });
}

const progress: RecoveryProgress[] = [];
beforeEach(() => void progress.splice(0));
const recover = () => recoverInstallerResourcesFromTar(resources, 'test', step => progress.push(step));

test('finishes what the installer has begun, once for all who ask', async () => {
  // Reports come at the start, after `a` with 60 MB, which passes the step of 50, and after `c`
  // with 110 MB, which passes the step of 100. The single bytes of `b` and of the runtime entry
  // reach no new step.
  await pack({ 'SKILLs/a': 60 * MEGABYTE, 'SKILLs/b': 1, 'SKILLs/c': 50 * MEGABYTE, 'dravik/openclaw.mjs': 1 });
  // An empty folder isn't a runtime yet, so the recovery must still run.
  fs.mkdirSync(path.join(resources, 'dravik'));
  const unheard = vi.fn();
  // The second call starts while the first is running. It gets the very same result object, and
  // its own callback is never used.
  const [first, second] = await Promise.all([recover(), recoverInstallerResourcesFromTar(resources, 'b', unheard)]);
  expect(first).toMatchObject({ attempted: true, success: true, entries: 4 });
  expect(second).toBe(first);
  expect(unheard).not.toHaveBeenCalled();
  expect(progress.map(({ bytes }) => Math.floor(bytes / MEGABYTE))).toEqual([0, 60, 110]);
  expect(fs.existsSync(archive)).toBe(false);
  const marker = fs.readFileSync(path.join(resources, '.win-resources-extracted'), 'utf8');
  expect(marker).toMatch(/^\d{4}-\d\d-\d\dT[\d:.]+Z source=app-recovery reason=test\n$/);
  // Now the runtime entry exists, so the call ends before it looks for the archive, which is gone.
  expect(await recover()).toMatchObject({ attempted: false, success: true });
});

test('keeps an archive that did not help', async () => {
  expect(await recover()).toMatchObject({ attempted: false, error: 'installer resource tar not found' });
  // This archive unpacks without an error but holds no runtime entry, which must count as a
  // failure.
  await pack({ 'SKILLs/a': 1 });
  expect(await recover()).toMatchObject({
    attempted: true,
    success: false,
    error: 'runtime entry still missing after extraction',
  });

  // The runtime entry is packed first, yet must not appear after the failure, because
  // `unpackRuntime` leaves entries to its second pass. The blocked folder stops the first.
  await pack({ 'dravik/openclaw.mjs': 1, 'SKILLs/blocked/a': 1 });
  fs.writeFileSync(path.join(resources, 'SKILLs/blocked'), 'a file in the place of a folder');
  expect(await recover()).toMatchObject({ attempted: true, success: false, error: expect.any(String) });
  expect(fs.existsSync(path.join(resources, 'dravik/openclaw.mjs'))).toBe(false);
  // 700 bytes end inside the second block of 512, so the archive breaks off right after its first
  // header.
  fs.truncateSync(archive, 700);
  expect(await recover()).toMatchObject({ attempted: true, success: false });
  expect(fs.existsSync(archive)).toBe(true);
});
