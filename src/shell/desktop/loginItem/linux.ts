import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { OwnCommand } from '../../app/ownCommand';
import { applicationData } from '../../app/paths';
import { desktopEntry } from '../desktopEntry';
import { removeIfPresent, writeIfChanged } from '../entryFile';
import type { LoginItems } from './loginItem';

/** An entry in the folder whose programs a Linux desktop starts. */
export function linuxLoginItem(own: OwnCommand, folder = join(applicationData(), 'autostart')): LoginItems {
  const file = join(folder, `${own.id}.desktop`);
  return {
    async read() {
      const entry = await readFile(file, 'utf8').catch(() => undefined);
      // The desktop's own settings switch entries off without removing them.
      return { openAtLogin: entry !== undefined && !/^(Hidden=true|X-GNOME-Autostart-enabled=false)$/m.test(entry) };
    },
    async write({ openAtLogin, args = [] }) {
      if (openAtLogin) await writeIfChanged(file, desktopEntry(own, args, {}));
      else await removeIfPresent(file);
    },
  };
}
