import { type BusObject, SessionBus } from '@shell/desktop/sessionBus';
import { startSessionBus, type TestBus } from '@support/sessionBus';
import { needPrograms } from '@support/system';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { StatusNotifierItem } from './statusNotifierItem';

const WATCHER = 'org.kde.StatusNotifierWatcher';
const ICON = 'src/window/public/logo.png';

let desktop: TestBus;
let panel: SessionBus;
let item: StatusNotifierItem;

beforeEach(async context => {
  needPrograms(context, 'dbus-daemon');
  desktop = await startSessionBus();
  panel = new SessionBus(desktop.address);
  item = new StatusNotifierItem('Test program', new SessionBus(desktop.address));
});

afterEach(async () => {
  item?.remove();
  await panel?.close();
  await desktop?.close();
});

/** A panel that notes which icons it is offered. */
async function startPanel() {
  const offered: string[] = [];
  const { end } = await desktop.serve(WATCHER, {
    RegisterStatusNotifierItem(path) {
      offered.push(path);
      return [''];
    },
  });
  return { offered, end };
}

/** The only other program on the bus that has an icon. */
async function findItem(path: string, name: string): Promise<BusObject> {
  const bus = { name: 'org.freedesktop.DBus', path: '/', interface: 'org.freedesktop.DBus' };
  const [names] = (await panel.call(bus, 'ListNames')) as [string[]];
  for (const owner of names.filter(each => each.startsWith(':')).reverse()) {
    const object = { name: owner, path, interface: name };
    const properties = { ...object, interface: 'org.freedesktop.DBus.Properties' };
    const found = await panel.call(properties, 'GetAll', 's', [name]).catch(() => undefined);
    if (found) return object;
  }
  throw new Error(`Nobody has ${path}.`);
}

test('a panel draws the icon with its menu, and passes clicks on', async () => {
  const { offered } = await startPanel();
  const clicked: string[] = [];
  const show = (...labels: string[]) =>
    item.show({
      icon: ICON,
      tooltip: '2 done',
      items: [...labels.map(label => ({ label, click: () => clicked.push(label) })), { type: 'separator' }],
      onClick: () => clicked.push('icon'),
    });
  await show('Open_it', 'Quit');
  expect(offered).toHaveLength(1);

  const icon = await findItem(offered[0]!, 'org.kde.StatusNotifierItem');
  const ask = async (property: string) => {
    const properties = { ...icon, interface: 'org.freedesktop.DBus.Properties' };
    const [variant] = await panel.call(properties, 'Get', 'ss', [icon.interface, property]);
    return (variant as { value: any }).value;
  };
  expect((await ask('ToolTip'))[2]).toBe('2 done');
  const [[width, height, pixels]] = await ask('IconPixmap');
  expect([width, height, pixels.length]).toEqual([48, 48, 48 * 48 * 4]);
  expect(new Set(pixels).size).toBeGreaterThan(20);
  await panel.call(icon, 'Activate', 'ii', [0, 0]);

  const menu = { name: icon.name, path: await ask('Menu'), interface: 'com.canonical.dbusmenu' };
  const read = async () => {
    const [, [, , children]] = (await panel.call(menu, 'GetLayout', 'iias', [0, -1, []])) as [number, any];
    return children.map(({ value: [number, properties] }: any) => [number, properties.label?.value]);
  };
  const [[first, label], , [, none]] = await read();
  expect([label, none]).toEqual(['Open__it', undefined]);
  const { Variant } = await import('@jellybrick/dbus-next');
  const click = (number: number) => panel.call(menu, 'Event', 'isvu', [number, 'clicked', new Variant('s', ''), 0]);
  await click(first);
  expect(clicked).toEqual(['icon', 'Open_it']);

  const heard = vi.fn();
  await panel.listen(menu, heard);
  await show('Other');
  await expect.poll(() => heard.mock.calls.length).toBe(1);
  await click(first);
  expect(clicked).toHaveLength(2);
  expect(await read()).toMatchObject([[heard.mock.calls[0]![1][0] - 1, 'Other'], {}]);
});

test('the icon comes with a panel that starts later, and again with the next', async () => {
  const warned = vi.spyOn(console, 'warn').mockReturnValue();
  await item.show({ icon: ICON, tooltip: '', items: [], onClick() {} });
  expect(warned).toHaveBeenCalledTimes(1);
  const first = await startPanel();
  await expect.poll(() => first.offered.length).toBe(1);
  first.end();
  const second = await startPanel();
  await expect.poll(() => second.offered.length).toBe(1);
});
