// From the start of the program to the first answered request of its window: on a desktop with a message bus and a
// panel, against none.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { Message, sessionBus } from '@jellybrick/dbus-next';
import { compare } from './support/compare.mjs';

const directory = mkdtempSync(join(tmpdir(), 'bench-desktop-'));
// Without the system's services: starting them for the first time would be measured too.
const config = join(directory, 'bus.conf');
writeFileSync(
  config,
  `<busconfig><type>session</type><listen>unix:tmpdir=${directory}</listen><policy context="default">
<allow send_destination="*" eavesdrop="true"/><allow eavesdrop="true"/><allow own="*"/></policy></busconfig>`,
);
const daemon = spawn('dbus-daemon', [`--config-file=${config}`, '--nofork', '--print-address'], {
  stdio: ['ignore', 'pipe', 'ignore'],
});
const [line] = await once(daemon.stdout, 'data');
const busAddress = String(line).trim();

const panel = sessionBus({ busAddress });
let icons = 0;
panel.addMethodHandler(call => {
  if (call.member !== 'RegisterStatusNotifierItem') return false;
  icons++;
  panel.send(Message.newMethodReturn(call));
  return true;
});
await panel.requestName('org.kde.StatusNotifierWatcher');

/** The window's first line in the log comes with its first requests. */
async function timeUntilAnswer(address) {
  const started = performance.now();
  const env = {
    ...process.env,
    CRUBELAI_HEADLESS: '1',
    VORLO_CODE_USER_DATA_DIR: join(directory, 'data'),
    DBUS_SESSION_BUS_ADDRESS: address,
  };
  const child = spawn(process.execPath, [resolve('dist/main/index.js')], { env, stdio: ['ignore', 'pipe', 'ignore'] });
  for await (const chunk of child.stdout) if (`${chunk}`.includes('enterprise.getConfig done')) break;
  const time = performance.now() - started;
  child.kill('SIGTERM');
  if (child.exitCode === null) await once(child, 'exit');
  return time;
}

await compare({
  name: 'start to the first answered request, with bus and tray',
  limit: 1.02,
  rounds: 15,
  ours: () => timeUntilAnswer(busAddress),
  bare: () => timeUntilAnswer('unix:path=/nowhere'),
});
if (icons === 0) throw new Error('The panel was offered no icon.');
panel.disconnect();
daemon.kill();
rmSync(directory, { recursive: true, force: true });
