/*
 * Checks the desktop helpers: the master key, starting tools, icon names, and what is known of
 * screens and colours. Parsers and geometry get literal text and numbers, so the formats of other
 * systems are tested on any machine. The key store is tested twice, with a fake entry for each
 * failure and with a real keyring. The tool tests start real shell commands.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { needPrograms } from '@support/system';
import { build } from 'esbuild';
import { expect, test, vi } from 'vitest';
import { isDark, readAreas } from './firstLook';
import { iconNames, iconOfEntry } from './icon';
import { type KeyEntry, readMasterKey } from './masterKey';
import { openPath } from './open';
import { runTool, startTool } from './run';
import { broughtIntoSight, Screens } from './screens';

/**
 * Fakes one entry of the key store: `null` stands for no key, an array for the kept bytes, and an
 * error for a store that can't be read.
 */
const entryOf = (kept: number[] | null | Error) => {
  const setSecret = vi.fn(async () => undefined);
  const getSecret = async () => {
    if (kept instanceof Error) throw kept;
    return kept;
  };
  return { getSecret, setSecret } satisfies KeyEntry;
};

test('a new master key is made only when there surely is none', async () => {
  const empty = entryOf(null);
  const made = await readMasterKey(async () => empty);
  expect(made).toHaveLength(32);
  expect(empty.setSecret).toHaveBeenCalledWith(made);

  const full = entryOf([...made!]);
  expect(await readMasterKey(async () => full)).toEqual(made);
  const locked = entryOf(new Error('The user refused to unlock.'));
  expect(await readMasterKey(async () => locked)).toBeNull();
  // Three bytes are no valid key, yet they must not be replaced either: overwriting an entry would
  // lose whatever was encrypted with it.
  const strange = entryOf([1, 2, 3]);
  expect(await readMasterKey(async () => strange)).toBeNull();
  for (const entry of [full, locked, strange]) expect(entry.setSecret).not.toHaveBeenCalled();

  // A key that could not be stored must not be returned, because the next start would not find it
  // again.
  const readOnly = { ...entryOf(null), setSecret: () => Promise.reject(new Error('No store.')) };
  expect(await readMasterKey(async () => readOnly)).toBeNull();
  expect(await readMasterKey(() => Promise.reject(new Error('No store.')))).toBeNull();
});

test('the key lasts in a real key store', async context => {
  needPrograms(context, 'dbus-run-session', 'gnome-keyring-daemon');
  const folder = mkdtempSync(join(tmpdir(), 'keyring-'));
  // The bundle leaves packages external, so the script has to lie inside the project, where Node
  // finds them by walking up to `node_modules`.
  const script = join(process.cwd(), 'node_modules', `.keyring-${process.pid}.mjs`);
  const contents = `import { openSystemEntry, readMasterKey } from '@shell/desktop/masterKey';
    console.log(Buffer.from(await readMasterKey(() => openSystemEntry('Test'))).toString('hex'));`;
  await build({
    stdin: { contents, resolveDir: process.cwd() },
    outfile: script,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  });
  // The daemon's own output goes to stderr, which leaves only the two keys on stdout. Two separate
  // Node processes run in one session: the first makes the key, the second has to read the same
  // one from the store.
  const commands = `printf pw | gnome-keyring-daemon --unlock --components=secrets >&2 && node ${script} && node ${script}`;
  try {
    const env = { ...process.env, HOME: folder, XDG_DATA_HOME: folder, XDG_RUNTIME_DIR: folder };
    const output = execFileSync('dbus-run-session', ['--', 'sh', '-c', commands], {
      env,
      encoding: 'utf8',
      stdio: 'pipe',
    });
    const [first, second] = output.trim().split('\n');
    // 32 bytes make 64 hexadecimal digits.
    expect(first).toMatch(/^[0-9a-f]{64}$/);
    expect(second).toBe(first);
  } finally {
    rmSync(script, { force: true });
    rmSync(folder, { recursive: true, force: true });
  }
});

// `sleep` still runs after the 50 ms it is given, which counts as opened. The failing shell writes
// two lines to stderr, and only the last becomes the reason.
test('a tool that stays has opened, one that fails tells why', async () => {
  expect(await startTool('sleep', ['0.3'], 50)).toMatchObject({ ok: true });
  const complain = '(echo "no lynx"; echo "no program") >&2; exit 3';
  expect(await startTool('sh', ['-c', complain])).toEqual({ ok: false, reason: 'no program' });
  expect(await startTool('no-such-tool', [])).toMatchObject({ ok: false });
  expect(await runTool('sh', ['-c', 'echo $WORD'], { WORD: 'heard' })).toEqual({ ok: true, output: 'heard\n' });
  expect(await openPath('/no/such/file')).toBe('/no/such/file does not exist.');
});

test('icons are found by what the system calls them', () => {
  expect(iconNames('attributes:\n  standard::icon: application-json, text-x-script\n')).toEqual([
    'application-json',
    'text-x-script',
  ]);
  expect(iconNames('')).toEqual([]);
  expect(iconOfEntry('[Desktop Entry]\nName=A\nIcon=org.example.A\n')).toBe('org.example.A');
});

// In the Linux text, `2560/597x1440/336+1920+0` means 2560 by 1440 pixels at x 1920, with the
// millimetres left out. Windows names its fields in capitals, and both must give the same areas.
test.each([
  ['Linux', 'Monitors: 2\n 0: +*eDP-1 1920/344x1080/194+0+0  eDP-1\n 1: +HDMI-1 2560/597x1440/336+1920+0  HDMI-1\n'],
  ['Windows', '[{"X":0,"Y":0,"Width":1920,"Height":1080},{"X":1920,"Y":0,"Width":2560,"Height":1440}]'],
])('the screens as %s lists them', (_name, output) => {
  expect(readAreas(output)).toEqual([
    { x: 0, y: 0, width: 1920, height: 1080 },
    { x: 1920, y: 0, width: 2560, height: 1440 },
  ]);
});

test.each([
  ["'prefer-dark'\n", true],
  ["'default'\n", false],
  ['Dark\n', true],
  ['\n    AppsUseLightTheme    REG_DWORD    0x0\n\n', true],
  ['\n    AppsUseLightTheme    REG_DWORD    0x1\n\n', false],
])('%j is dark: %s', (output, dark) => {
  expect(isDark(output)).toBe(dark);
});

const left = { x: 0, y: 0, width: 1920, height: 1040 };
const right = { ...left, x: 1920 };

// `undefined` means that the window may stay where it is, even if only 500 of its 900 pixels are
// on a screen. A lost window keeps its size and is centred on the first screen: (1920 - 900) / 2 =
// 510 and (1040 - 700) / 2 = 170. One larger than that screen is cut down to its area.
test.each([
  ['on the second screen', { x: 2400, y: 100, width: 900, height: 700 }, undefined],
  ['half outside', { x: -400, y: 100, width: 900, height: 700 }, undefined],
  [
    'on a screen that is gone',
    { x: 5000, y: 100, width: 900, height: 700 },
    { x: 510, y: 170, width: 900, height: 700 },
  ],
  ['above all', { x: 100, y: -900, width: 900, height: 700 }, { x: 510, y: 170, width: 900, height: 700 }],
  ['too large', { x: 9000, y: 0, width: 4000, height: 3000 }, left],
])('a window %s', (_name, bounds, expected) => {
  expect(broughtIntoSight(bounds, [left, right])).toEqual(expected);
});

test('the screens are noted even when the system told the same, so that the next start need not ask', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'screens-'));
  mkdirSync(join(folder, 'shell'));
  const screens = new Screens();
  await screens.restore(folder);
  // Hands back the values the instance already holds. The file is looked for right after, without
  // waiting, so it must exist when `update` returns.
  screens.update({ workAreas: screens.workAreas(), dark: screens.dark });
  expect(existsSync(join(folder, 'shell/screens.json'))).toBe(true);
  rmSync(folder, { recursive: true });
});
