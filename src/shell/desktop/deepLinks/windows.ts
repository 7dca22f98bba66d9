/*
 * Registers each scheme under the current user's classes in the registry, skipping those whose
 * open command already contains ours.
 */
import type { OwnCommand } from '../../app/ownCommand';
import type { runTool } from '../run';
import { windowsCommand } from '../windowsCommand';

export async function registerWindowsLinks(own: OwnCommand, schemes: string[], run: typeof runTool): Promise<void> {
  const command = windowsCommand(own, ['%1']);
  for (const scheme of schemes) {
    const key = `HKCU\\Software\\Classes\\${scheme}`;
    const present = await run('reg', ['query', `${key}\\shell\\open\\command`, '/ve']);
    if (present.ok && present.output.includes(command)) continue;
    // The command comes last because the query above looks for it: after a failure halfway, the
    // next start writes all three again.
    for (const value of [
      [key, '/ve', '/d', `URL:${own.name}`],
      [key, '/v', 'URL Protocol', '/d', ''],
      [`${key}\\shell\\open\\command`, '/ve', '/d', command],
    ]) {
      const outcome = await run('reg', ['add', ...value, '/f']);
      if (!outcome.ok) throw new Error(outcome.reason);
    }
  }
}
