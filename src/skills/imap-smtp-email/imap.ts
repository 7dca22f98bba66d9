/*
 * A command-line tool that lets an agent list, search and read mail. `run` picks the command by
 * the first argument and prints the object it returns. Each command parses its own options and
 * finds the account; those that need the server then work inside `withImap` or `withMailbox`,
 * which open and close the connection. Mailboxes are opened read-only, so reading a message
 * doesn't mark it as read. Messages are named by uid throughout, so a uid from `list` or `search`
 * can be passed to `read` with the same account and mailbox.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { basename, extname, join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import type { FetchMessageObject, ImapFlow, SearchObject } from 'imapflow';
import { type Attachment, simpleParser } from 'mailparser';
import { findAccount, listAccounts } from './account';
import { withImap, withMailbox } from './mailbox';
import { run } from './run';

/**
 * Both the default and the upper limit for one answer.
 */
const MAX_MESSAGES = 50;
const text = { type: 'string' } as const;
const PLACE = { account: text, mailbox: text };
const FILTERS = {
  from: text,
  to: text,
  subject: text,
  text,
  since: text,
  before: text,
  unread: { type: 'boolean' },
} as const;

// The keys are the names that users type. `list-accounts` picks its fields one by one, so that
// passwords stay out of the output.
void run({
  'list-accounts': async () => ({ accounts: listAccounts().map(({ id, name, user }) => ({ id, name, email: user })) }),

  async 'list-mailboxes'(args) {
    const { account } = parseArgs({ args, options: PLACE }).values;
    const mailboxes = await withImap(findAccount(account), client => client.list());
    return { mailboxes: mailboxes.map(({ path }) => path) };
  },

  async list(args) {
    const { values } = parseArgs({ args, options: { ...PLACE, limit: text } });
    return withMailbox(findAccount(values.account), values.mailbox, client => listMessages(client, {}, values.limit));
  },

  async search(args) {
    const { values } = parseArgs({ args, options: { ...PLACE, ...FILTERS, limit: text } });
    const { from, to, subject, text: body, unread } = values;
    // A filter that was not given adds no key. With none at all the query stays empty, and
    // `listMessages` then searches for everything.
    const query: SearchObject = {
      ...(from && { from }),
      ...(to && { to }),
      ...(subject && { subject }),
      ...(body && { text: body }),
      ...(values.since && { since: day(values.since) }),
      ...(values.before && { before: day(values.before) }),
      ...(unread && { seen: false }),
    };
    return withMailbox(findAccount(values.account), values.mailbox, client =>
      listMessages(client, query, values.limit),
    );
  },

  async read(args) {
    const { values, positionals } = parseArgs({
      args,
      options: { ...PLACE, attachments: text },
      allowPositionals: true,
    });
    const uid = positionals[0] ?? '';
    // Digits only: ranges such as `1:5` and the wildcard `*` are refused before a connection is
    // made.
    if (!/^\d+$/.test(uid)) throw new Error('Name the message by its uid.');
    // The last argument makes the server take the number as a uid; otherwise it would mean a
    // position in the mailbox.
    const found = await withMailbox(findAccount(values.account), values.mailbox, client =>
      client.fetchOne(uid, { source: true, uid: true, flags: true }, { uid: true }),
    );
    const message = found || undefined;
    if (!message?.source) throw new Error(`There is no message ${uid}.`);
    const mail = await simpleParser(message.source);
    // The parser gives nothing, one address object or several; all three become a flat list of
    // texts.
    const addresses = (field: typeof mail.to) => [field ?? []].flat().map(each => each.text);
    return {
      uid: message.uid,
      date: mail.date,
      from: mail.from?.text,
      to: addresses(mail.to),
      cc: addresses(mail.cc),
      subject: mail.subject,
      unread: !message.flags?.has('\\Seen'),
      text: mail.text,
      attachments: saveAttachments(mail.attachments, values.attachments),
    };
  },
});

function day(value: string): Date {
  const date = new Date(value);
  if (Number.isNaN(date.getTime())) throw new Error(`"${value}" is no date. Write it as 2025-01-31.`);
  return date;
}

/** Returns the newest messages first. */
async function listMessages(client: ImapFlow, query: SearchObject, limit?: string) {
  const found = (await client.search(Object.keys(query).length ? query : { all: true }, { uid: true })) || [];
  // No limit, `0` or `abc` gives 50, `-5` gives 1 and `200` gives 50.
  const count = Math.min(Math.max(Number(limit) || MAX_MESSAGES, 1), MAX_MESSAGES);
  // Uids grow as messages arrive in a mailbox, so the highest are the newest.
  const newest = found.toSorted((a, b) => b - a).slice(0, count);
  if (!newest.length) return { total: 0, messages: [] };
  const messages = await client.fetchAll(newest, { envelope: true, flags: true, uid: true, size: true }, { uid: true });
  // `total` counts all matches, not just those returned. The messages are sorted again because the
  // server need not send them in the order asked for.
  return { total: found.length, messages: messages.sort((a, b) => b.uid - a.uid).map(describe) };
}

function describe({ uid, envelope, flags, size }: FetchMessageObject) {
  const people = (list: { name?: string; address?: string }[] = []) =>
    list.map(({ name, address }) => (name ? `${name} <${address}>` : (address ?? '')));
  return {
    uid,
    date: envelope?.date,
    from: people(envelope?.from)[0],
    to: people(envelope?.to),
    subject: envelope?.subject,
    unread: !flags?.has('\\Seen'),
    size,
  };
}

/**
 * Without a folder nothing is written and the answer only describes the attachments. One without a
 * name is saved by its position, such as `attachment-1`.
 */
function saveAttachments(attachments: Attachment[], folder?: string) {
  if (folder && attachments.length) mkdirSync(folder, { recursive: true });
  return attachments.map(({ filename, contentType, size, content }, index) => ({
    name: filename,
    contentType,
    size,
    ...(folder && { path: save(resolve(folder), filename ?? `attachment-${index + 1}`, content) }),
  }));
}

/** The sender has chosen the name. It must neither lead out of the folder nor replace a file. */
function save(folder: string, name: string, content: Buffer): string {
  // Backslashes become slashes first, so that `basename` cuts Windows paths too: `..\..\a.txt`
  // becomes `a.txt`. Leading dots go, so `.profile` becomes `profile`, and `..` leaves nothing and
  // becomes `attachment`.
  const plain =
    basename(name.replaceAll('\\', '/'))
      .replace(/[\0-\x1f<>:"|?*]/g, '_')
      .replace(/^\.+/, '') || 'attachment';
  const ending = extname(plain);
  // Tries `report.pdf`, then `report-1.pdf`, `report-2.pdf` and so on until a name is free.
  for (let number = 0; ; number++) {
    const file = join(folder, number ? `${plain.slice(0, plain.length - ending.length)}-${number}${ending}` : plain);
    try {
      // `wx` checks and creates in one step, so a file that appears in between is not overwritten.
      writeFileSync(file, content, { flag: 'wx' });
      return file;
    } catch (error) {
      // Only a taken name leads to another try. Any other error, such as a full disk, would repeat
      // without end.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}
