import { type ChildProcess, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import type { MenuItem } from '../../types';
import { MAC_ICON } from './macIcon';
import type { TrayContent, TrayIcon } from './tray';
import { WINDOWS_ICON } from './windowsIcon';

/** Starts a program that talks by lines. */
type Start = (command: string, args: string[]) => ChildProcess;

const startQuietly: Start = (command, args) =>
  spawn(command, args, { stdio: ['pipe', 'pipe', 'pipe'], windowsHide: true });

/** What the script is told with each change. */
interface Message {
  icon: string;
  tooltip: string;
  items: { label: string; separator: boolean; enabled: boolean; checked: boolean }[];
  /** Comes back with a click on an item, so that a late one can't reach an item of the next menu. */
  menu: number;
}

/** The icon in the menu bar of macOS or the taskbar of Windows, shown by a script of the system. */
export class ScriptedIcon implements TrayIcon {
  private script: ChildProcess | undefined;
  private content!: TrayContent;
  private menu = 0;

  constructor(
    private readonly platform: NodeJS.Platform,
    private readonly start: Start = startQuietly,
  ) {}

  show(content: TrayContent): void {
    this.content = content;
    this.menu += 1;
    const message: Message = {
      icon: content.icon,
      tooltip: content.tooltip,
      items: content.items.map(describe),
      menu: this.menu,
    };
    this.script ??= this.run();
    this.script.stdin!.write(`${JSON.stringify(message)}\n`);
  }

  /** The script ends with its input. */
  remove(): void {
    const { script } = this;
    this.script = undefined;
    script?.stdin?.end();
  }

  private run(): ChildProcess {
    const script = this.start(...commandOf(this.platform));
    let complaint = '';
    const ended = (reason: string) => {
      if (this.script !== script) return;
      this.script = undefined;
      console.warn(`[Shell] The icon beside the clock has ended: ${reason}`);
    };
    script.on('error', error => ended(error.message));
    script.on('exit', code => ended(complaint.trim() || `code ${code}`));
    // Its end is told by the events above.
    script.stdin!.on('error', () => undefined);
    script.stderr!.on('data', data => {
      if (complaint.length < 1_000) complaint += data;
    });
    createInterface({ input: script.stdout! }).on('line', line => this.heard(JSON.parse(line)));
    return script;
  }

  private heard({ menu, item }: { menu?: number; item?: number }): void {
    if (item === undefined) this.content.onClick();
    else if (menu === this.menu) this.content.items[item]?.click?.();
  }
}

const describe = ({ label = '', type, enabled = true, checked = false }: MenuItem): Message['items'][number] => ({
  label,
  separator: type === 'separator',
  enabled,
  checked,
});

function commandOf(platform: NodeJS.Platform): [command: string, args: string[]] {
  if (platform === 'darwin') return ['osascript', ['-l', 'JavaScript', '-e', MAC_ICON]];
  const encoded = Buffer.from(WINDOWS_ICON, 'utf16le').toString('base64');
  // Without an input format, PowerShell leaves the lines to the script.
  return ['powershell', ['-NoProfile', '-NonInteractive', '-InputFormat', 'None', '-EncodedCommand', encoded]];
}
