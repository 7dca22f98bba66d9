import type { OwnCommand } from '../app/ownCommand';

/** Returns the line by which Windows starts the program. Without `conhost`, a console window would stay open. */
export function windowsCommand({ words, variables }: OwnCommand, args: string[]): string {
  const start = [...words, ...args].map(quote).join(' ');
  const settings = Object.entries(variables).map(([name, value]) => `set "${name}=${value}" && `);
  return `conhost.exe --headless ${settings.length ? `cmd.exe /d /s /c "${settings.join('')}${start}"` : start}`;
}

const quote = (word: string) => (/[\s%&]/.test(word) ? `"${word}"` : word);
