import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { OwnCommand } from '@shell/app/ownCommand';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Outcome } from '../run';
import { linuxLoginItem } from './linux';
import { macLoginItem } from './macos';
import { windowsLoginItem } from './windows';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'login-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const own = (words: string[], variables = {}): OwnCommand => ({ id: 'workbench', name: 'Workbench', words, variables });

test('on Linux the entry follows the program, and the switch of the desktop counts', async () => {
  const file = join(folder, 'autostart/workbench.desktop');
  const open = (...words: string[]) => linuxLoginItem(own(words, { DATA: '/my data' }), join(folder, 'autostart'));
  const item = open('/usr/bin/node', '/opt/a "b" $c/100%/start.js');
  expect(await item.read()).toEqual({ openAtLogin: false });
  await item.write({ openAtLogin: true });
  expect(await item.read()).toEqual({ openAtLogin: true });
  const command = String.raw`env "DATA=/my data" /usr/bin/node "/opt/a \\"b\\" \\$c/100%%/start.js"`;
  expect(readFileSync(file, 'utf8').split('\n')).toContain(`Exec=${command}`);

  await open('/usr/bin/node', '/moved/start.js').write({ openAtLogin: true });
  expect(readFileSync(file, 'utf8')).toContain('/moved/start.js');
  writeFileSync(file, `${readFileSync(file, 'utf8')}Hidden=true\n`);
  expect(await item.read()).toEqual({ openAtLogin: false });
  await item.write({ openAtLogin: false });
  expect(readdirSync(join(folder, 'autostart'))).toEqual([]);

  writeFileSync(join(folder, 'blocked'), '');
  await expect(linuxLoginItem(own([]), join(folder, 'blocked')).write({ openAtLogin: true })).rejects.toThrow();
});

test('on macOS the user may have to allow the entry', async () => {
  let disabled = '';
  const run = async (): Promise<Outcome> => ({ ok: true, output: disabled });
  const item = macLoginItem(own(['/bin/node', '/a & b.js']), run, folder);
  expect(await item.read()).toEqual({ openAtLogin: false, status: 'not-registered' });
  await item.write({ openAtLogin: true });
  expect(await item.read()).toEqual({ openAtLogin: true, status: 'enabled' });
  expect(readFileSync(join(folder, 'workbench.plist'), 'utf8')).toContain(
    '<array><string>/bin/node</string><string>/a &amp; b.js</string><string>--opened-at-login</string></array>',
  );
  disabled = '\t"workbench" => disabled\n';
  expect(await item.read()).toEqual({ openAtLogin: true, status: 'requires-approval' });
});

/** Keeps values as the tool `reg` does. */
function createRegistry() {
  const values = new Map<string, string>();
  const run = async (_tool: string, [verb, key, , name, ...rest]: string[]): Promise<Outcome> => {
    const path = `${key!.split('\\').slice(-2).join('\\')}:${name}`;
    if (verb === 'add') values.set(path, rest[3]!);
    else if (!values.has(path)) return { ok: false, reason: 'The system was unable to find the specified key.' };
    else if (verb === 'delete') values.delete(path);
    return { ok: true, output: `\r\n${key}\r\n    ${name}    REG_SZ    ${values.get(path)}\r\n\r\n` };
  };
  return { values, run };
}

test('on Windows the entry counts unless the task manager has switched it off', async () => {
  const { values, run } = createRegistry();
  const item = windowsLoginItem(own(['C:\\Program Files\\node.exe', 'C:\\start.js'], { DATA: 'D:\\' }), run);
  expect(await item.read()).toMatchObject({ openAtLogin: false, executableWillLaunchAtLogin: false });
  await item.write({ openAtLogin: true, args: ['--auto-launched'] });
  expect([...values]).toEqual([
    [
      'CurrentVersion\\Run:workbench',
      'conhost.exe --headless cmd.exe /d /s /c "set "DATA=D:\\" && "C:\\Program Files\\node.exe" C:\\start.js --auto-launched"',
    ],
  ]);
  const off = 'StartupApproved\\Run:workbench';
  values.set(off, '0300000052B5');
  expect(await item.read()).toMatchObject({
    executableWillLaunchAtLogin: false,
    launchItems: [{ name: 'workbench', args: ['--auto-launched'], enabled: false }],
  });
  await item.write({ openAtLogin: true, args: ['--auto-launched'] });
  expect(values.has(off)).toBe(false);
  await item.write({ openAtLogin: false });
  expect(values.size).toBe(0);
});
