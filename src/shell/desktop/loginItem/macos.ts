import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { OwnCommand } from '../../app/ownCommand';
import { escapeXml } from '../../escapeXml';
import { removeIfPresent, writeIfChanged } from '../entryFile';
import type { runTool } from '../run';
import type { LoginItems } from './loginItem';

/** Only the agent starts the program with it. */
const BY_AGENT = '--opened-at-login';

export const isOpenedByAgent = (argv: string[]) => argv.includes(BY_AGENT);

/** A launch agent of the user. */
export function macLoginItem(
  own: OwnCommand,
  run: typeof runTool,
  folder = join(homedir(), 'Library', 'LaunchAgents'),
): LoginItems {
  const file = join(folder, `${own.id}.plist`);
  return {
    async read() {
      if (!existsSync(file)) return { openAtLogin: false, status: 'not-registered' };
      // The user may have switched it off in the system's settings.
      const switchedOff = await run('launchctl', ['print-disabled', `gui/${process.getuid?.()}`]);
      const isOff = switchedOff.ok && new RegExp(`"${own.id}" => (disabled|true)`).test(switchedOff.output);
      return { openAtLogin: true, status: isOff ? 'requires-approval' : 'enabled' };
    },
    async write({ openAtLogin, args = [] }) {
      if (openAtLogin) await writeIfChanged(file, launchAgent(own, [...args, BY_AGENT]));
      else await removeIfPresent(file);
    },
  };
}

function launchAgent({ id, words, variables }: OwnCommand, args: string[]): string {
  const text = (value: string) => `<string>${escapeXml(value)}</string>`;
  const pairs = Object.entries(variables).map(([name, value]) => `<key>${name}</key>${text(value)}`);
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0"><dict>
<key>Label</key>${text(id)}
<key>ProgramArguments</key><array>${[...words, ...args].map(text).join('')}</array>
<key>EnvironmentVariables</key><dict>${pairs.join('')}</dict>
<key>RunAtLoad</key><true/>
</dict></plist>
`;
}
