/*
 * Starts an IMAP and an SMTP server on free local ports and returns the account settings that
 * reach them. Both know the same single user. Incoming mail is what the caller passes in, while
 * outgoing mail is collected in `sent` and goes no further.
 */
import { createRequire } from 'node:module';
import type { AddressInfo, Server } from 'node:net';
import { text } from 'node:stream/consumers';
import { SMTPServer } from 'smtp-server';

/**
 * An ES module has no `require` of its own; this one loads the IMAP package below.
 */
const require = createRequire(import.meta.url);

interface Message {
  raw: string;
  flags?: string[];
}

/** Servers for incoming and outgoing mail of one user, without encryption. The messages are in the inbox. */
export async function startMailServers(messages: Message[], user = 'ann@example.com', password = 's3cret pass') {
  const sent: { to: string[]; raw: string }[] = [];
  const imap: { server: Server; listen(port: number, host: string, done: () => void): void } =
    require('hoodiecrow-imap')({
      plugins: ['ID', 'SASL-IR', 'AUTH-PLAIN', 'NAMESPACE'],
      users: { [user]: { password } },
      storage: { INBOX: { messages }, '': { separator: '/', folders: { Archive: {} } } },
    });
  // Port 0 lets the system choose, so the real port can be read only after this wait.
  await new Promise<void>(resolve => imap.listen(0, '127.0.0.1', resolve));

  const smtp = new SMTPServer({
    disabledCommands: ['STARTTLS'],
    allowInsecureAuth: true,
    onAuth(login, _session, done) {
      if (login.username === user && login.password === password) done(null, { user });
      else done(new Error(`Password ${login.password} is wrong`));
    },
    // The whole message is read and stored before `done` confirms it, so once the client hears of
    // success, `sent` already holds the mail. Recipients come from the envelope, not from the
    // headers.
    async onData(stream, { envelope }, done) {
      sent.push({ to: envelope.rcptTo.map(({ address }) => address), raw: await text(stream) });
      done();
    },
  });
  const listening = smtp.listen(0, '127.0.0.1');
  await new Promise(resolve => listening.once('listening', resolve));

  return {
    /** Everything that was sent. */
    sent,
    account: {
      email: user,
      password,
      imapHost: '127.0.0.1',
      imapPort: (imap.server.address() as AddressInfo).port,
      imapTls: false,
      smtpHost: '127.0.0.1',
      smtpPort: (listening.address() as AddressInfo).port,
    },
    async stop() {
      imap.server.close();
      // Calls back when the server has closed, so `stop` waits for the SMTP side.
      await new Promise<void>(resolve => smtp.close(resolve));
    },
  };
}
