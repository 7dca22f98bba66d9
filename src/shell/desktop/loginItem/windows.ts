import type { OwnCommand } from '../../app/ownCommand';
import type { runTool } from '../run';
import { windowsCommand } from '../windowsCommand';
import type { LoginItems } from './loginItem';

const RUN = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Run';
/** Where the task manager notes what the user has switched off there. */
const APPROVED = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\StartupApproved\\Run';

/** A value in the registry, by which Windows starts the program. */
export function windowsLoginItem(own: OwnCommand, run: typeof runTool): LoginItems {
  const { id } = own;

  async function look() {
    const [entry, approval] = await Promise.all([
      run('reg', ['query', RUN, '/v', id]),
      run('reg', ['query', APPROVED, '/v', id]),
    ]);
    // An odd first byte means "switched off".
    return { command: valueIn(entry), isAllowed: !/^.[13579bdf]/i.test(valueIn(approval) ?? '') };
  }

  async function change(...args: string[]): Promise<void> {
    const outcome = await run('reg', args);
    if (!outcome.ok) throw new Error(outcome.reason);
  }

  return {
    async read() {
      const { command, isAllowed } = await look();
      if (command === undefined) return { openAtLogin: false, executableWillLaunchAtLogin: false, launchItems: [] };
      const args = (command.match(/--[\w-]+/g) ?? []).filter(word => word !== '--headless');
      return {
        openAtLogin: true,
        executableWillLaunchAtLogin: isAllowed,
        launchItems: [{ name: id, path: own.words[0]!, args, enabled: isAllowed, scope: 'user' }],
      };
    },
    async write({ openAtLogin, args = [] }) {
      const { command, isAllowed } = await look();
      const wanted = openAtLogin ? windowsCommand(own, args) : undefined;
      if (command === wanted && isAllowed) return;
      if (wanted === undefined) await change('delete', RUN, '/v', id, '/f');
      else await change('add', RUN, '/v', id, '/t', 'REG_SZ', '/d', wanted, '/f');
      if (!isAllowed) await change('delete', APPROVED, '/v', id, '/f');
    },
  };
}

/** The value's line looks like "    name    REG_SZ    value". */
const valueIn = (outcome: Awaited<ReturnType<typeof runTool>>) =>
  outcome.ok ? / {4}REG_\w+ {4}(.*)/.exec(outcome.output)?.[1]?.trim() : undefined;
