import type { Shell } from '../types';
import type { Windows } from '../window/windows';
import { NOTIFY, ShellCall, UNNOTIFY } from '../wire';

type Notification = Parameters<Shell['notifications']['show']>[0];

/** Notifications of macOS and Windows. The browser brings those of a page to the system's own. */
export class PageNotifications {
  readonly supported = true;
  private readonly clicks = new Map<string, () => void>();

  constructor(private readonly windows: Windows) {
    windows.onCall(ShellCall.NotificationClicked, (_window, [id]) => this.clicked(String(id)));
  }

  async show({ id, title, body, persistent, onClick }: Notification): Promise<void> {
    const window = this.windows.drawable() ?? (await this.windows.wake());
    if (!window) throw new Error('No page is open that could show it.');
    this.clicks.set(id, onClick);
    window.page.send(NOTIFY, { id, title, body, persistent });
  }

  close(id: string): void {
    if (this.clicks.delete(id)) this.windows.drawable()?.page.send(UNNOTIFY, id);
  }

  async closeAll(): Promise<void> {
    for (const id of [...this.clicks.keys()]) this.close(id);
  }

  private clicked(id: string): void {
    const onClick = this.clicks.get(id);
    this.clicks.delete(id);
    onClick?.();
  }
}
