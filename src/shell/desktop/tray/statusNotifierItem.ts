/*
 * Offers an icon and its menu as two objects on the session bus, and registers the icon with the
 * desktop's watcher. The first `show` does all this; later ones only send signals, so that the
 * panel can ask again. Answers are built from the latest content when a call comes, which is why
 * `show` stores the content and the menu before it offers or signals anything.
 */
import { readFileSync } from 'node:fs';
import { Variant } from '@jellybrick/dbus-next';
import { type BusAnswer, type BusObject, SessionBus } from '../sessionBus';
import { answerProperties, BusMenu, LAYOUT_UPDATED } from './busMenu';
import { type Pixels, readPixels } from './pixels';
import type { TrayContent, TrayIcon } from './tray';

const WATCHER: BusObject = {
  name: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
};

const INTERFACE = 'org.kde.StatusNotifierItem';
const PATH = '/StatusNotifierItem';
const MENU_PATH = '/StatusNotifierItem/Menu';

/** The icon in the panel of a Linux desktop. The panel asks for picture, text and menu, and draws them itself. */
export class StatusNotifierItem implements TrayIcon {
  private content!: TrayContent;
  private pixels: Pixels | undefined;
  private readonly menu = new BusMenu();
  private offered = false;

  constructor(
    private readonly program: string,
    /** A connection of its own: the icon goes when it is closed. */
    private readonly bus = new SessionBus(),
  ) {}

  async show(content: TrayContent): Promise<void> {
    this.content = content;
    const number = this.menu.change(content.items);
    if (!this.offered) {
      // Set before the first wait, so a second `show` during the connection doesn't serve the
      // objects twice.
      this.offered = true;
      return this.offer();
    }
    await this.bus.signal(PATH, INTERFACE, 'NewToolTip');
    // The two values are the menu's number and the parent whose children changed. Parent 0 is the
    // root, so the whole menu is meant.
    await this.bus.signal(MENU_PATH, ...LAYOUT_UPDATED, number, 0);
  }

  remove(): void {
    void this.bus.close();
  }

  private async offer(): Promise<void> {
    await this.bus.serve(PATH, this.answer);
    await this.bus.serve(MENU_PATH, this.menu.answer);
    // A panel that starts anew has forgotten its icons.
    await this.bus.watchOwner(WATCHER, owner => {
      // The owner is empty when the watcher goes away, and then there is nobody to register with.
      if (owner) void this.register();
    });
    // Comes after the watch, so a watcher that appears in between is not missed. Both objects are
    // served by then, as a panel may ask as soon as it knows the icon.
    await this.register();
  }

  private async register(): Promise<void> {
    try {
      await this.bus.call(WATCHER, 'RegisterStatusNotifierItem', 's', [PATH]);
    } catch (error) {
      // Caught here because a rejected `show` would make `Tray` give up for good, though a panel
      // may still come.
      console.warn(`[Shell] No panel shows the program's icon: ${(error as Error).message}`);
    }
  }

  private readonly answer: BusAnswer = ({ interface: name, member, body }) => {
    if (name === 'org.freedesktop.DBus.Properties') return answerProperties(this.properties(), member, body);
    if (name !== INTERFACE) return undefined;
    if (member === 'Activate') this.content.onClick();
    return [''];
  };

  private properties(): Record<string, Variant> {
    const { icon, tooltip } = this.content;
    // Takes a while, and no panel may ask.
    this.pixels ??= readPixels(readFileSync(icon));
    const text = (value: string) => new Variant('s', value);
    return {
      Category: text('ApplicationStatus'),
      Id: text(this.program),
      Title: text(this.program),
      Status: text('Active'),
      IconName: text(''),
      IconPixmap: new Variant('a(iiay)', [this.pixels]),
      ToolTip: new Variant('(sa(iiay)ss)', ['', [], tooltip, '']),
      ItemIsMenu: new Variant('b', false),
      Menu: new Variant('o', MENU_PATH),
    };
  }
}
