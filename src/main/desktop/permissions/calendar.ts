import type { Main } from '@main/app/types';
import { developmentUrl } from '@main/ground/development';
import { type RunCommand, runCommand } from '@main/ground/runCommand';
import { permissions } from '@shared/app/bridge';
import { SystemPermissionStatus } from '@shared/app/permissions';

const { Authorized, NotDetermined, NotSupported } = SystemPermissionStatus;

/** macOS in Chinese, then in English. */
const REFUSALS = ['不能获取对象', 'not authorized', 'Permission denied'];

const OUTLOOK_VERSION = `try { (New-Object -ComObject Outlook.Application).Version } catch { exit 1 }`;

/** Finds out whether the user's calendar can be read. On macOS the program Calendar has to allow it. */
export class CalendarPermission {
  constructor(
    private readonly run: RunCommand = runCommand,
    private readonly platform = process.platform,
  ) {}

  /** Whether the system has a question for the user. */
  get canAsk(): boolean {
    return this.platform === 'darwin';
  }

  async check(): Promise<SystemPermissionStatus> {
    if (this.platform === 'darwin') return this.checkMac();
    if (this.platform !== 'win32') return NotSupported;
    try {
      await this.run('powershell', ['-Command', OUTLOOK_VERSION], { timeoutMs: 10_000 });
      console.log('[Permissions] Windows Outlook is available');
      return Authorized;
    } catch {
      console.log('[Permissions] Windows Outlook not available or not accessible');
      return NotDetermined;
    }
  }

  /** Returns whether the calendar can be read now. On macOS the system asks the user. */
  async request(): Promise<boolean> {
    if (!this.canAsk) return (await this.check()) === Authorized;
    try {
      await this.askCalendar('calendars()[0].name()', 10_000);
      return true;
    } catch (error) {
      console.warn('[Permissions] Failed to request macOS calendar permission:', error);
      return false;
    }
  }

  private async checkMac(): Promise<SystemPermissionStatus> {
    try {
      await this.askCalendar('name()', 5_000);
      console.log('[Permissions] macOS Calendar access: authorized');
      return Authorized;
    } catch (error) {
      if (REFUSALS.some(text => String(error).includes(text))) {
        console.log('[Permissions] macOS Calendar access: not-determined (needs permission)');
      } else {
        console.warn('[Permissions] Failed to check macOS calendar permission:', error);
      }
      return NotDetermined;
    }
  }

  private askCalendar(question: string, timeoutMs: number): Promise<string> {
    return this.run('osascript', ['-l', 'JavaScript', '-e', `Application("Calendar").${question}`], { timeoutMs });
  }
}

export function registerPermissionIpcHandlers(
  { bridge }: Pick<Main, 'bridge'>,
  calendar = new CalendarPermission(),
  isDevelopment = !!developmentUrl(),
) {
  bridge.handle(permissions.checkCalendar, 'Failed to check permission', async () => {
    const status = await calendar.check();
    if (!isDevelopment || !calendar.canAsk || status !== NotDetermined) return { status };
    // In development the program has a new identity after each change, so the system would ask at awkward moments.
    console.log('[Permissions] Development mode: Auto-requesting calendar permission...');
    await calendar.request();
    const after = await calendar.check();
    console.log('[Permissions] Development mode: Permission status after request:', after);
    return { status: after, autoRequested: true };
  });
  bridge.handle(permissions.requestCalendar, 'Failed to request permission', async () => {
    const granted = await calendar.request();
    return { granted, status: await calendar.check() };
  });
}
