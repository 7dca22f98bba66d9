/*
 * Tries the Linux icon on a bus that is started anew for each test, mostly with a panel from the
 * test helpers at the other end. The first two tests use `StatusNotifierItem` directly, while the
 * last goes through `Tray`, which decides what happens after a failure.
 */
import { SessionBus } from '@shell/desktop/sessionBus';
import { startPanel } from '@support/panel';
import { startSessionBus, type TestBus } from '@support/sessionBus';
import { needPrograms } from '@support/system';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { StatusNotifierItem } from './statusNotifierItem';
import { Tray } from './tray';

let desktop: TestBus;
let item: StatusNotifierItem;

beforeEach(async context => {
  needPrograms(context, 'dbus-daemon');
  desktop = await startSessionBus();
  item = new StatusNotifierItem('Test program', new SessionBus(desktop.address));
});

afterEach(async () => {
  vi.restoreAllMocks();
  item?.remove();
  await desktop?.close();
});

const ICON = 'src/window/public/logo.png';

test('a panel draws the icon with its menu, and passes clicks on', async () => {
  const panel = await startPanel(desktop);
  const clicked: string[] = [];
  const show = (...labels: string[]) =>
    item.show({
      icon: ICON,
      tooltip: '2 done',
      items: [...labels.map(label => ({ label, click: () => clicked.push(label) })), { type: 'separator' }],
      onClick: () => clicked.push('icon'),
    });
  await show('Open_it', 'Quit');

  const icon = await panel.icon();
  const [width, height, pixels] = icon.pixels;
  expect([icon.tooltip, width, height, pixels.length]).toEqual(['2 done', 48, 48, 48 * 48 * 4]);
  // A blank or evenly coloured picture would have only a few different byte values.
  expect(new Set(pixels).size).toBeGreaterThan(20);
  await icon.click();
  const items = await icon.items();
  // The underscore arrives doubled, and the separator has no label at all.
  expect(items.map(([, label]) => label)).toEqual(['Open__it', 'Quit', undefined]);
  const [first] = items[0]!;
  await icon.choose(first);
  expect(clicked).toEqual(['icon', 'Open_it']);

  const changed = vi.fn();
  await icon.follow(changed);
  await show('Other');
  await expect.poll(() => changed.mock.calls.length).toBe(1);
  expect(await icon.items()).toMatchObject([[expect.any(Number), 'Other'], {}]);
  // This number belongs to the menu that was replaced. Numbers are not used again, so the click
  // finds no item and the count stays at two.
  await icon.choose(first);
  expect(clicked).toHaveLength(2);
  await panel.end();
});

test('the icon comes with a panel that starts later, and again with the next', async () => {
  const warned = vi.spyOn(console, 'warn').mockReturnValue();
  await item.show({ icon: ICON, tooltip: '', items: [], onClick() {} });
  // Without a panel the registration fails, but `show` still resolves, and the watch for a later
  // panel is already in place.
  expect(warned).toHaveBeenCalledTimes(1);
  const first = await startPanel(desktop);
  await expect.poll(() => first.offered.length).toBe(1);
  await first.end();
  const second = await startPanel(desktop);
  await expect.poll(() => second.offered.length).toBe(1);
  await second.end();
});

// On other systems `Tray` would choose the scripted icon, which needs no bus.
test.runIf(process.platform === 'linux')('without a bus, one line in the log tells it', async () => {
  const warned = vi.spyOn(console, 'warn').mockReturnValue();
  // `Tray` takes no address, so the missing bus has to be named in the environment.
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'unix:path=/nowhere');
  onTestFinished(() => void vi.unstubAllEnvs());
  const tray = new Tray('Test program');
  const show = () => tray.show({ icon: ICON, tooltip: '', items: [], onClick() {} });
  await show();
  await show();
  // The warning comes from `Tray`, which remembers the failure and returns at once from the second
  // call.
  expect(warned).toHaveBeenCalledTimes(1);
  tray.remove();
});
