import { listAccounts } from './account';

type Command = (args: string[]) => Promise<object>;

/** Runs the command that is named first. Prints its answer as JSON, or the reason of a failure as the last line. */
export async function run(commands: Record<string, Command>): Promise<void> {
  const [name = '', ...args] = process.argv.slice(2);
  try {
    const command = commands[name];
    if (!command) throw new Error(`Unknown command "${name}". Known: ${Object.keys(commands).join(', ')}.`);
    process.stdout.write(`${JSON.stringify(await command(args), null, 2)}\n`, () => process.exit(0));
  } catch (error) {
    process.stderr.write(`${describe(error)}\n`, () => process.exit(1));
  }
}

function describe(error: unknown): string {
  const { message, responseText, code } = error as Error & { responseText?: string; code?: string };
  const known: Record<string, string> = {
    ENOTFOUND: 'The mail server was not found. Check its name.',
    EAI_AGAIN: 'The mail server was not found. Check its name and the network.',
    ECONNREFUSED: 'The mail server refused the connection. Check its port.',
  };
  const text = known[code ?? ''] ?? (responseText || message || String(error));
  return withoutPasswords(text).replace(/\s+/g, ' ').trim();
}

/** Some servers repeat what they were sent. */
function withoutPasswords(text: string): string {
  let accounts: { password: string }[] = [];
  try {
    accounts = listAccounts();
  } catch {
    // Without accounts there are no passwords.
  }
  return accounts.reduce((cleaned, { password }) => (password ? cleaned.replaceAll(password, '***') : cleaned), text);
}
