import { Variant } from '@jellybrick/dbus-next';
import { type BusObject, SessionBus } from '@shell/desktop/sessionBus';
import type { TestBus } from './sessionBus';

const ITEM = 'org.kde.StatusNotifierItem';
const BUS: BusObject = { name: 'org.freedesktop.DBus', path: '/', interface: 'org.freedesktop.DBus' };

/** A panel of a desktop, which asks the programs for what it draws beside the clock. */
export async function startPanel(desktop: TestBus) {
  /** Paths of the icons that programs have offered. */
  const offered: string[] = [];
  const service = await desktop.serve('org.kde.StatusNotifierWatcher', {
    RegisterStatusNotifierItem(path) {
      offered.push(path);
      return [''];
    },
  });
  const bus = new SessionBus(desktop.address);

  async function read({ name, path }: BusObject, of: string): Promise<Record<string, Variant<any>>> {
    const [properties] = await bus.call({ name, path, interface: 'org.freedesktop.DBus.Properties' }, 'GetAll', 's', [
      of,
    ]);
    return properties as Record<string, Variant>;
  }

  return {
    offered,

    /** Looks for the program that has offered the last icon. */
    async icon() {
      const path = offered.at(-1)!;
      const [names] = (await bus.call(BUS, 'ListNames')) as [string[]];
      for (const name of names.filter(each => each.startsWith(':')).reverse()) {
        const item = { name, path, interface: ITEM };
        const properties = await read(item, ITEM).catch(() => undefined);
        if (properties) return new PanelIcon(bus, item, properties);
      }
      throw new Error(`Nobody has ${path}.`);
    },

    /** As when it crashes. */
    async end() {
      service.end();
      await bus.close();
    },
  };
}

export class PanelIcon {
  readonly tooltip: string;
  readonly pixels: [width: number, height: number, argb: Buffer];
  readonly menu: BusObject;

  constructor(
    private readonly bus: SessionBus,
    private readonly item: BusObject,
    { ToolTip, IconPixmap, Menu }: Record<string, Variant<any>>,
  ) {
    this.tooltip = ToolTip!.value[2];
    this.pixels = IconPixmap!.value[0];
    this.menu = { name: item.name, path: Menu!.value, interface: 'com.canonical.dbusmenu' };
  }

  async click(): Promise<void> {
    await this.bus.call(this.item, 'Activate', 'ii', [0, 0]);
  }

  /** The numbers and texts of the menu's items. */
  async items(): Promise<[number: number, label: string | undefined][]> {
    const [, [, , children]] = (await this.bus.call(this.menu, 'GetLayout', 'iias', [0, -1, []])) as [number, any];
    return children.map(({ value: [number, properties] }: any) => [number, properties.label?.value]);
  }

  async choose(number: number): Promise<void> {
    await this.bus.call(this.menu, 'Event', 'isvu', [number, 'clicked', new Variant('s', ''), 0]);
  }

  /** Hears when the menu has changed. */
  async follow(changed: () => void): Promise<void> {
    await this.bus.listen(this.menu, changed);
  }
}
