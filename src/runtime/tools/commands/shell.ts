import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

export interface Shell {
  /** Its name in the system prompt. */
  name: string;
  file: string;
  args(command: string): string[];
}

function onPath(name: string): string | undefined {
  for (const directory of (process.env.PATH ?? '').split(delimiter)) {
    const file = join(directory, name);
    try {
      accessSync(file, constants.X_OK);
      return file;
    } catch {
      // Try the next directory.
    }
  }
}

/** Merges both outputs into one pipe to keep their order. */
const posixShell = (name: string, file: string): Shell => ({
  name,
  file: '/bin/sh',
  args: command => ['-c', 'exec "$0" -c "$1" 2>&1', file, command],
});

function findShell(): Shell {
  if (process.platform !== 'win32') {
    const bash = onPath('bash');
    return bash ? posixShell('bash', bash) : posixShell('sh', '/bin/sh');
  }
  const bash = onPath('bash.exe');
  if (bash) return { name: 'bash', file: bash, args: command => ['-c', command] };
  return { name: 'PowerShell', file: 'powershell.exe', args: command => ['-NoProfile', '-Command', command] };
}

let shell: Shell | undefined;
/** Returns the shell for commands. Only searched for once. */
export const commandShell = (): Shell => (shell ??= findShell());
