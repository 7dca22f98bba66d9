import type { OwnCommand } from '../app/ownCommand';

/** Returns the text of a file by which a Linux desktop starts the program. */
export function desktopEntry({ name, words, variables }: OwnCommand, args: string[], more: Record<string, string>) {
  const assignments = Object.entries(variables).map(([variable, value]) => `${variable}=${value}`);
  const command = [...(assignments.length ? ['env', ...assignments] : []), ...words].map(quote);
  const lines = { Type: 'Application', Name: name, Exec: [...command, ...args].join(' '), ...more };
  return `[Desktop Entry]\n${Object.entries(lines)
    .map(([key, value]) => `${key}=${value}\n`)
    .join('')}`;
}

/** Only words that need it: some tools can't read a quoted program name. */
function quote(word: string): string {
  const escaped = word.replaceAll('%', '%%');
  if (!/[\s"'\\><~|&;$*?#()`]/.test(escaped)) return escaped;
  // The file's own reading takes away one of two backslashes, that of the command the other.
  return `"${escaped.replace(/["`$\\]/g, '\\$&').replaceAll('\\', '\\\\')}"`;
}
