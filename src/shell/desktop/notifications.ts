import { pathToFileURL } from 'node:url';
import type { Language } from '../dialogs/texts';
import { escapeXml } from '../escapeXml';
import type { Shell } from '../types';
import type { BusObject, SessionBus } from './sessionBus';

type Notification = Parameters<Shell['notifications']['show']>[0];

const SERVICE: BusObject = {
  name: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
};

const OPEN: Record<Language, string> = { zh: '打开', en: 'Open' };

/** Shows notifications through the service of a Linux desktop. */
export class Notifications {
  readonly supported = true;
  /** What is on screen, or on its way there. The service numbers notifications, and only it knows the number. */
  private shown = new Map<string, { number: Promise<number>; onClick(): void }>();
  private listening: Promise<void> | undefined;

  constructor(
    private readonly bus: SessionBus,
    private readonly program: string,
    private readonly language: () => Language,
  ) {}

  async show(notification: Notification): Promise<void> {
    const { id, onClick } = notification;
    this.close(id);
    const entry = { number: this.send(notification), onClick };
    this.shown.set(id, entry);
    try {
      await entry.number;
    } catch (error) {
      if (this.shown.get(id) === entry) this.shown.delete(id);
      throw error;
    }
  }

  close(id: string): void {
    void this.remove(id);
  }

  /** Nobody would hear a click after the program's end. */
  async closeAll(): Promise<void> {
    await Promise.all([...this.shown.keys()].map(id => this.remove(id)));
  }

  private async remove(id: string): Promise<void> {
    const entry = this.shown.get(id);
    if (!entry) return;
    this.shown.delete(id);
    try {
      await this.bus.call(SERVICE, 'CloseNotification', 'u', [await entry.number]);
    } catch {
      // It was never shown, or the user has closed it already.
    }
  }

  private async send({ title, body, icon, persistent }: Notification): Promise<number> {
    this.listening ??= this.listen().catch(error => {
      // The next notification tries again.
      this.listening = undefined;
      throw error;
    });
    await this.listening;
    // Ask each time: another service may have taken over.
    const [capabilities] = (await this.bus.call(SERVICE, 'GetCapabilities')) as [string[]];
    const [number] = await this.bus.call(SERVICE, 'Notify', 'susssasa{sv}i', [
      this.program,
      0,
      icon ? pathToFileURL(icon).href : '',
      title,
      capabilities.includes('body-markup') ? escapeXml(body) : body,
      // Some services show the action as a button, so it needs a text.
      capabilities.includes('actions') ? ['default', OPEN[this.language()]] : [],
      {},
      persistent ? 0 : -1,
    ]);
    return number as number;
  }

  private async listen(): Promise<void> {
    await this.bus.listen(SERVICE, (member, [number]) => {
      if (member === 'ActionInvoked') void this.clicked(number as number);
      if (member === 'NotificationClosed') void this.take(number as number);
    });
    // A new service starts counting anew, so an old number could be that of a notification of another program.
    await this.bus.watchOwner(SERVICE, (_owner, previousOwner) => {
      if (previousOwner) this.shown.clear();
    });
  }

  private async clicked(number: number): Promise<void> {
    const entry = await this.take(number);
    if (!entry) return;
    entry.onClick();
    // Some services leave it on the screen.
    await this.bus.call(SERVICE, 'CloseNotification', 'u', [number]).catch(() => undefined);
  }

  private async take(number: number) {
    for (const [id, entry] of this.shown) {
      if ((await entry.number.catch(() => undefined)) !== number) continue;
      this.shown.delete(id);
      return entry;
    }
  }
}
