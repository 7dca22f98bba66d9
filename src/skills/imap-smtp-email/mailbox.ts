import { ImapFlow } from 'imapflow';
import { type Account, needsStartTls } from './account';

const CONNECTION_LIMIT_MS = 12_000;

/** Logs in, does the work and logs out again. */
export async function withImap<Result>(account: Account, work: (client: ImapFlow) => Promise<Result>): Promise<Result> {
  const { host, port, secure, rejectUnauthorized } = account.imap;
  if (!host) throw new Error('No server for incoming mail is set up.');
  const client = new ImapFlow({
    host,
    port,
    secure,
    auth: { user: account.user, pass: account.password },
    tls: { rejectUnauthorized },
    ...(needsStartTls(account.imap) && { doSTARTTLS: true }),
    logger: false,
    connectionTimeout: CONNECTION_LIMIT_MS,
    greetingTimeout: CONNECTION_LIMIT_MS,
  });
  // The call that is waiting fails as well, and says why.
  client.on('error', () => {});
  await client.connect();
  try {
    return await work(client);
  } finally {
    await client.logout().catch(() => {});
  }
}

/** Opens a mailbox without changing anything in it. */
export const withMailbox = <Result>(
  account: Account,
  mailbox: string | undefined,
  work: (client: ImapFlow) => Promise<Result>,
): Promise<Result> =>
  withImap(account, async client => {
    await client.mailboxOpen(mailbox ?? account.mailbox, { readOnly: true });
    return work(client);
  });
