import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startSessionBus } from './sessionBus';

/** An unlocked key store of its own. Needs the programs "dbus-daemon" and "gnome-keyring-daemon". */
export async function startKeyStore() {
  const bus = await startSessionBus();
  const keyrings = mkdtempSync(path.join(tmpdir(), 'keyrings-'));
  const env = { DBUS_SESSION_BUS_ADDRESS: bus.address, XDG_DATA_HOME: keyrings, XDG_RUNTIME_DIR: keyrings };
  // It goes on in the background, and ends with the bus.
  execFileSync('gnome-keyring-daemon', ['--unlock', '--components=secrets'], {
    env: { ...process.env, ...env },
    input: 'password',
    stdio: ['pipe', 'ignore', 'ignore'],
  });
  return {
    /** For `startWorkbench`. */
    env,
    async close() {
      await bus.close();
      rmSync(keyrings, { recursive: true, force: true });
    },
  };
}
