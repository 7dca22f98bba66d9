import type { Shell } from '@shell/types';

type Notification = Parameters<Shell['notifications']['show']>[0];

const MAX_ACTIVE_NOTIFICATION_REFERENCES = 50;

/** The notifications on the screen, oldest first. None of its functions fails. */
export class ShownNotifications {
  private readonly active = new Map<string, Notification>();

  constructor(
    private readonly system: Shell['notifications'],
    private readonly onPruned: (id: string) => void,
  ) {}

  /** Replaces the notification with the same id. Returns whether the system has shown it. */
  async show(notification: Notification): Promise<boolean> {
    const { id, onClick } = notification;
    if (!this.system.supported) {
      console.warn('[DesktopNotification] system notifications are not supported on this platform');
      return false;
    }
    this.close(id);
    this.active.set(id, notification);
    this.prune();
    try {
      await this.system.show({
        ...notification,
        onClick: () => {
          this.active.delete(id);
          onClick();
        },
      });
      return true;
    } catch (error) {
      // A newer one may have taken its place meanwhile.
      if (this.active.get(id) === notification) this.active.delete(id);
      console.warn(`[DesktopNotification] failed to show system notification ${id}:`, error);
      return false;
    }
  }

  close(id: string): void {
    if (this.active.delete(id)) this.system.close(id);
  }

  ids(): string[] {
    return [...this.active.keys()];
  }

  private prune(): void {
    for (const id of this.ids().slice(0, -MAX_ACTIVE_NOTIFICATION_REFERENCES)) {
      this.close(id);
      this.onPruned(id);
      console.warn(
        `[DesktopNotification] closed the oldest system notification because more than ${MAX_ACTIVE_NOTIFICATION_REFERENCES} notifications were active`,
      );
    }
  }
}
