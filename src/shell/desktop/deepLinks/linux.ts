/*
 * Writes a desktop entry and makes it the default for the schemes. The entry file doubles as the
 * record of success: if its text is unchanged nothing runs, so a failed `xdg-mime` must remove it
 * again.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { OwnCommand } from '../../app/ownCommand';
import { desktopEntry } from '../desktopEntry';
import { removeIfPresent, writeIfChanged } from '../entryFile';
import type { runTool } from '../run';

const dataFolder = () => process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share');

export async function registerLinuxLinks(
  own: OwnCommand,
  schemes: string[],
  run: typeof runTool,
  folder = join(dataFolder(), 'applications'),
): Promise<void> {
  const types = schemes.map(scheme => `x-scheme-handler/${scheme}`);
  const entry = `${own.id}.desktop`;
  // The schemes `one` and `two` give `x-scheme-handler/one;x-scheme-handler/two;`, with a
  // semicolon after the last one too.
  const text = desktopEntry(own, ['%u'], { MimeType: `${types.join(';')};`, NoDisplay: 'true' });
  const file = join(folder, entry);
  if (!(await writeIfChanged(file, text))) return;
  const outcome = await run('xdg-mime', ['default', entry, ...types]);
  if (outcome.ok) return;
  // The next start tries again.
  await removeIfPresent(file);
  throw new Error(outcome.reason);
}
