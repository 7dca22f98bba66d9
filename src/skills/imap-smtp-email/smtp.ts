import { readFileSync, statSync } from 'node:fs';
import { basename, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { createTransport } from 'nodemailer';
import { type Account, findAccount, needsStartTls } from './account';
import { withMailbox } from './mailbox';
import { run } from './run';

const CONNECTION_LIMIT_MS = 12_000;
const text = { type: 'string' } as const;
const several = { type: 'string', multiple: true } as const;

void run({
  async verify(args) {
    const { account } = parseArgs({ args, options: { account: text } }).values;
    await connect(findAccount(account)).verify();
    return { success: true };
  },

  async send(args) {
    const { values } = parseArgs({
      args,
      options: {
        account: text,
        mailbox: text,
        to: several,
        cc: several,
        bcc: several,
        subject: text,
        'body-file': text,
        attach: several,
        'reply-to': text,
        confirmed: { type: 'boolean' },
      },
    });
    const account = findAccount(values.account);
    const answered = values['reply-to'] ? await findAnswered(account, values['reply-to'], values.mailbox) : undefined;
    const to = values.to ?? answered?.from ?? [];
    if (!to.length) throw new Error('Name a recipient with --to.');
    if (!values['body-file']) throw new Error('Name the file with the text with --body-file.');
    const attachments = (values.attach ?? []).map(file => resolve(file));
    const mail = {
      from: account.from,
      to,
      cc: values.cc ?? [],
      bcc: values.bcc ?? [],
      subject: values.subject ?? answered?.subject ?? '',
      text: readFileSync(values['body-file'], 'utf8'),
    };
    if (account.needsConfirmation && !values.confirmed) {
      const files = attachments.map(file => ({ name: basename(file), size: statSync(file).size }));
      return { sent: false, needsConfirmation: true, mail: { ...mail, attachments: files } };
    }
    const { messageId, accepted, rejected } = await connect(account).sendMail({
      ...mail,
      ...answered?.headers,
      attachments: attachments.map(path => ({ path })),
    });
    return { sent: true, messageId, accepted, rejected };
  },
});

function connect(account: Account) {
  const { host, port, secure, rejectUnauthorized } = account.smtp;
  if (!host) throw new Error('No server for outgoing mail is set up.');
  return createTransport({
    host,
    port,
    secure,
    requireTLS: needsStartTls(account.smtp),
    auth: { user: account.user, pass: account.password },
    tls: { rejectUnauthorized },
    connectionTimeout: CONNECTION_LIMIT_MS,
    greetingTimeout: CONNECTION_LIMIT_MS,
  });
}

/** Returns what a reply takes from the message that it answers. */
async function findAnswered(account: Account, uid: string, mailbox?: string) {
  const found = await withMailbox(account, mailbox, client =>
    client.fetchOne(uid, { envelope: true, headers: ['references'] }, { uid: true }),
  );
  const message = found || undefined;
  if (!message?.envelope) throw new Error(`There is no message ${uid}.`);
  const { messageId = '', subject = '', from = [], replyTo = [] } = message.envelope;
  const earlier = message.headers?.toString().match(/<[^<>\s]+>/g) ?? [];
  return {
    from: (replyTo.length ? replyTo : from).flatMap(({ address }) => address ?? []),
    subject: /^re:/i.test(subject) ? subject : `Re: ${subject}`,
    // Some messages have no id, and an empty one would be a broken header.
    headers: messageId ? { inReplyTo: messageId, references: [...earlier, messageId] } : {},
  };
}
