import { join } from 'node:path';
import type { OwnCommand } from '../../app/ownCommand';
import { removeIfPresent, writeIfChanged } from '../entryFile';
import type { runTool } from '../run';

const REGISTER =
  '/System/Library/Frameworks/CoreServices.framework/Frameworks/LaunchServices.framework/Support/lsregister';

/** macOS only gives links to applications, so a small one passes them on. */
export async function registerMacLinks(
  { id, name, words }: OwnCommand,
  schemes: string[],
  run: typeof runTool,
  userData: string,
): Promise<void> {
  const folder = join(userData, 'shell');
  const application = join(folder, `${name} Links.app`);
  const source = join(folder, 'links.applescript');
  const command = words.map(word => `'${word.replaceAll("'", `'\\''`)}'`).join(' ');
  const script = `on open location address
  do shell script ${JSON.stringify(command)} & " " & quoted form of address & " > /dev/null 2>&1 &"
end open location
`;
  if (!(await writeIfChanged(source, script))) return;

  const about = join(application, 'Contents', 'Info.plist');
  const types = JSON.stringify([{ CFBundleURLName: name, CFBundleURLSchemes: schemes }]);
  const steps: [command: string, ...args: string[]][] = [
    ['osacompile', '-o', application, source],
    ['plutil', '-replace', 'CFBundleIdentifier', '-string', `${id}.links`, about],
    ['plutil', '-replace', 'CFBundleURLTypes', '-json', types, about],
    // Without it, an icon would jump in the Dock at each link.
    ['plutil', '-replace', 'LSUIElement', '-bool', 'YES', about],
    // The changes above have broken the signature.
    ['codesign', '--force', '--sign', '-', application],
    [REGISTER, '-f', application],
  ];
  for (const [tool, ...args] of steps) {
    const outcome = await run(tool, args);
    if (outcome.ok) continue;
    // The next start tries again.
    await removeIfPresent(source);
    throw new Error(`${tool}: ${outcome.reason}`);
  }
}
