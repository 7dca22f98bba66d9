import { type ChildProcess, spawn } from 'node:child_process';
import type { BusObject, SessionBus } from './sessionBus';

/** Takes back what keeps the computer awake. */
type Release = () => Promise<void>;

const GNOME: BusObject = {
  name: 'org.gnome.SessionManager',
  path: '/org/gnome/SessionManager',
  interface: 'org.gnome.SessionManager',
};

const OTHERS: BusObject = {
  name: 'org.freedesktop.PowerManagement',
  path: '/org/freedesktop/PowerManagement/Inhibit',
  interface: 'org.freedesktop.PowerManagement.Inhibit',
};

const REASON = 'Tasks are running';
const SUSPENDING = 4;

/** Keeps the computer awake, at the longest until this process ends. */
export class Power {
  preventing = false;
  private release: Release | undefined;
  private last: Promise<void> = Promise.resolve();

  constructor(
    private readonly bus: SessionBus,
    private readonly program: string,
  ) {}

  /** One change waits for the other, so that none is held twice. */
  preventSuspend(on: boolean): Promise<void> {
    const change = this.last.then(() => this.change(on));
    this.last = change.catch(() => undefined);
    return change;
  }

  private async change(on: boolean): Promise<void> {
    if (on === this.preventing) return;
    if (on) this.release = await this.prevent();
    else await this.release?.();
    this.preventing = on;
  }

  private prevent(): Promise<Release> {
    if (process.platform === 'darwin') {
      return hold('caffeinate', ['-i', '-w', String(process.pid)], () => this.lose());
    }
    if (process.platform === 'win32') {
      return hold('powershell', ['-NoProfile', '-Command', keepWindowsAwake(process.pid)], () => this.lose());
    }
    return this.inhibit();
  }

  /** The system ended the tool that kept it awake. */
  private lose(): void {
    this.preventing = false;
  }

  private async inhibit(): Promise<Release> {
    try {
      const [cookie] = await this.bus.call(GNOME, 'Inhibit', 'susu', [this.program, 0, REASON, SUSPENDING]);
      return async () => void (await this.bus.call(GNOME, 'Uninhibit', 'u', [cookie]));
    } catch {
      const [cookie] = await this.bus.call(OTHERS, 'Inhibit', 'ss', [this.program, REASON]);
      return async () => void (await this.bus.call(OTHERS, 'UnInhibit', 'u', [cookie]));
    }
  }
}

/** Starts a tool that keeps the computer awake as long as it runs. */
function hold(command: string, args: string[], ended: () => void): Promise<Release> {
  return new Promise((resolve, reject) => {
    const tool: ChildProcess = spawn(command, args, { stdio: 'ignore', windowsHide: true });
    tool.on('error', reject);
    tool.on('exit', ended);
    tool.on('spawn', () => {
      tool.unref();
      resolve(async () => {
        tool.off('exit', ended);
        tool.kill();
      });
    });
  });
}

/** The state belongs to the thread that asks for it, so the script stays until our process ends. */
const keepWindowsAwake = (pid: number) => `
$power = Add-Type -PassThru -Name Power -Namespace Shell -MemberDefinition '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint state);'
if ($power::SetThreadExecutionState([uint32]2147483649) -eq 0) { exit 1 }
Wait-Process -Id ${pid}`;
