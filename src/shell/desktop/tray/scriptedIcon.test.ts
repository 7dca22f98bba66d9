/*
 * Drives `ScriptedIcon` with a small Node program in place of the system's script, so that the
 * lines for both platforms can be tried on one machine. What the icon writes reaches the program's
 * input, and the lines it prints come back as clicks.
 */
import { spawn } from 'node:child_process';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ScriptedIcon } from './scriptedIcon';

/** Clicks on the icon when it gets a text, then on each item. Prints its input to its error output when it ends. */
const USER = `
const read = require('node:readline').createInterface({ input: process.stdin });
const say = message => console.log(JSON.stringify(message));
read.on('line', line => {
  const { tooltip, items, menu } = JSON.parse(line);
  if (tooltip) say({});
  items.forEach((_, item) => say({ menu, item }));
  say({ menu: menu - 1, item: 0 });
});`;

test.each(['darwin', 'win32'] as const)('on %s a script shows the icon and tells of clicks', async platform => {
  const commands: string[] = [];
  const icon = new ScriptedIcon(platform, command => {
    commands.push(command);
    return spawn(process.execPath, ['-e', USER]);
  });
  onTestFinished(() => icon.remove());
  const clicked: string[] = [];
  const show = (tooltip: string, label: string) =>
    icon.show({
      icon: 'logo.png',
      tooltip,
      items: [{ label, click: () => clicked.push(label) }, { type: 'separator' }],
      onClick: () => clicked.push(tooltip),
    });
  show('任务', 'Open');
  await expect.poll(() => clicked).toEqual(['任务', 'Open']);
  show('', 'Quit');
  // With an empty tooltip the program doesn't click the icon itself, so only the item adds to the
  // two earlier entries.
  await expect.poll(() => clicked.slice(2)).toEqual(['Quit']);
  // Two changes but one command: the second went to the script that was already running.
  expect(commands).toEqual([platform === 'darwin' ? 'osascript' : 'powershell']);
});

test('an icon whose script is missing is told of once, and tried again with the next change', async () => {
  const warned = vi.spyOn(console, 'warn').mockReturnValue();
  const icon = new ScriptedIcon('darwin', () => spawn('/no/such/program'));
  const content = { icon: '', tooltip: '', items: [], onClick() {} };
  icon.show(content);
  await expect.poll(() => warned.mock.calls.length).toBe(1);
  // The first failure must have been reported by now, or this change would go to the same dead
  // process and bring no second warning.
  icon.show(content);
  await expect.poll(() => warned.mock.calls.length).toBe(2);
});
