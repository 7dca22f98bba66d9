/*
 * Builds the mail skill and runs its scripts as separate processes against test mail servers, with
 * accounts saved through the same requests that the application registers. The setup copies the
 * built skill into a room of its own and fills the mailbox with two messages. A test usually saves
 * the accounts it needs and then starts a script, whose JSON output or error text it checks. Files
 * and sent mail stay from one test to the next, so the order matters.
 */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import { runProgram } from '@main/ground/runProgram';
import type { EmailSkillAccount } from '@shared/skills/email';
import { startMailServers } from '@support/mailServers';
import { createTestBridge } from '@support/mainBridge';
import { createSkillRoom } from '@support/skillRoom';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { registerSkillConfigRequests } from './requests';

const ID = 'imap-smtp-email';
/**
 * Mail lines end with CR and LF, and the empty entry divides the headers from the body.
 */
const message = (subject: string, lines: string[], ...headers: string[]) => ({
  raw: [`From: Bob <bob@example.com>`, 'To: ann@example.com', `Subject: ${subject}`, ...headers, '', ...lines].join(
    '\r\n',
  ),
});

const { bridge, ask } = createTestBridge();
let room: ReturnType<typeof createSkillRoom>;
let mail: Awaited<ReturnType<typeof startMailServers>>;

beforeAll(async () => {
  // Must come before the copy below, which takes the built scripts along. A failed build throws
  // and ends the setup.
  execFileSync(process.execPath, ['scripts/build.mjs', 'skills'], { stdio: 'ignore' });
  room = createSkillRoom();
  fs.cpSync(`SKILLs/${ID}`, room.at('data/SKILLs', ID), { recursive: true });
  registerSkillConfigRequests(bridge, room.store, {
    buildSkillEnv: async () => ({ PATH: process.env.PATH ?? '' }),
    resolveNodePackageCliCommand: name => ({ command: name, baseArgs: [] }),
    repairSkill: async () => false,
  });
  // One text part and one attachment, divided by the boundary x. The attachment's name tries to
  // climb two folders up.
  const attached = [
    '--x',
    'Content-Type: text/plain; charset=utf-8',
    '',
    'Here it is.',
    '--x',
    'Content-Type: text/plain; name="a"',
    'Content-Disposition: attachment; filename="../../escaped.txt"',
    '',
    'attached',
    '--x--',
  ];
  // Lunch has been read and has an id that a reply can refer to. Invoice is unread.
  const messages = [
    { ...message('Lunch', ['At noon?'], 'Message-ID: <1@x>'), flags: ['\\Seen'] },
    message('Invoice', attached, 'MIME-Version: 1.0', 'Content-Type: multipart/mixed; boundary=x'),
  ];
  mail = await startMailServers(messages);
});
afterAll(async () => {
  await mail.stop();
  await room.close();
});

/**
 * The default is "work" in each call. If no enabled account has that id, the first enabled one is
 * used.
 */
const save = (...accounts: Partial<EmailSkillAccount>[]) =>
  ask('skills:setEmailAccountsConfig', ID, { defaultAccountId: 'work', accounts });

async function run(script: 'imap' | 'smtp', ...args: string[]) {
  const file = room.at('data/SKILLs', ID, 'scripts', `${script}.js`);
  const result = await runProgram(process.execPath, [file, ...args], { timeoutMs: 20_000 });
  // Only a successful run prints JSON. After a failure the answer is undefined, and tests look at
  // stderr.
  return { ...result, answer: result.code === 0 ? JSON.parse(result.stdout) : undefined };
}

test('tests an account, and says why a wrong password is refused without repeating it', async () => {
  const good = await ask('skills:testEmailAccountConnectivity', ID, mail.account);
  expect(good.result).toMatchObject({ verdict: 'pass', checks: [{ level: 'pass' }, { level: 'pass' }] });

  const bad = await ask('skills:testEmailAccountConnectivity', ID, { ...mail.account, password: 'wr0ng' });
  expect(bad.result).toMatchObject({
    verdict: 'fail',
    checks: [{ code: 'imap_connection' }, { code: 'smtp_connection' }],
  });
  const reasons = bad.result.checks.map((check: { message: string }) => check.message);
  // The SMTP reason must show *** where the password stood, so the reply stays useful without
  // giving it away.
  expect(reasons).toEqual([expect.stringMatching(/fail|invalid/i), expect.stringMatching(/password \*\*\* is wrong/i)]);
});

test('sends no password over an unencrypted network', async () => {
  // Also this machine, but not known as such.
  const host = '0.0.0.0';
  // The first save in this file, with both hosts replaced. Each script must then stop with an
  // error about STARTTLS.
  await save({ ...mail.account, id: 'work', imapHost: host, smtpHost: host });
  expect(await run('imap', 'list')).toMatchObject({ code: 1, stdout: '', stderr: expect.stringMatching(/STARTTLS/i) });
  expect(await run('smtp', 'verify')).toMatchObject({ code: 1, stderr: expect.stringMatching(/STARTTLS/i) });
});

test('reads, searches and saves attachments in their folder only', async () => {
  // The disabled account comes first, yet scripts may list and use only the second.
  await save({ ...mail.account, id: 'off', enabled: false }, { ...mail.account, id: 'work' });
  expect((await run('imap', 'list-accounts')).answer.accounts).toEqual([expect.objectContaining({ id: 'work' })]);
  expect((await run('imap', 'list-mailboxes')).answer.mailboxes.sort()).toEqual(['Archive', 'INBOX']);
  const { answer } = await run('imap', 'list');
  // The later message comes first, so index 0 below is the invoice with the attachment.
  expect(answer.messages).toMatchObject([
    { subject: 'Invoice', unread: true, from: 'Bob <bob@example.com>' },
    { subject: 'Lunch', unread: false },
  ]);
  // The case of letters doesn't matter in a search.
  expect((await run('imap', 'search', '--subject', 'lunch')).answer).toMatchObject({
    total: 1,
    messages: [{ subject: 'Lunch' }],
  });
  expect((await run('imap', 'search', '--unread', '--limit', '1')).answer.messages).toHaveLength(1);

  const folder = room.at('home/mail');
  const read = () => run('imap', 'read', `${answer.messages[0].uid}`, '--attachments', folder);
  // Reading must not mark the message as read.
  expect((await read()).answer).toMatchObject({ text: expect.stringContaining('Here it is.'), unread: true });
  // The same attachment is saved a second time. It gets a number instead of replacing the first
  // file, and both stay in the chosen folder despite the dots in their name.
  expect((await read()).answer.attachments[0].path).toBe(path.join(folder, 'escaped-1.txt'));
  expect(fs.readdirSync(folder).sort()).toEqual(['escaped-1.txt', 'escaped.txt']);
  // Naming a disabled account must not get round the switch. The error says which one was asked
  // for.
  expect(await run('imap', 'list', '--account', 'off')).toMatchObject({
    code: 1,
    stderr: expect.stringContaining('"off"'),
  });

  await save({ ...mail.account, id: 'off', enabled: false });
  expect((await run('imap', 'list')).stderr).toContain('lets agents use none of them');
});

test('sends only after a yes, if the user wants to be asked', async () => {
  await save({ ...mail.account, id: 'work' });
  room.write('home/mail.txt', 'Yes, at noon.\n');
  // Message 1 is Lunch, and the reply takes its recipient and subject from there. The same file
  // serves as body and attachment.
  const args = [
    'send',
    '--reply-to',
    '1',
    '--body-file',
    room.at('home/mail.txt'),
    '--attach',
    room.at('home/mail.txt'),
  ];
  // Without --confirmed the script only shows what it would send. The 14 bytes are the 13
  // characters of the sentence and its line break.
  expect((await run('smtp', ...args)).answer).toMatchObject({
    sent: false,
    needsConfirmation: true,
    mail: {
      to: ['bob@example.com'],
      subject: 'Re: Lunch',
      text: 'Yes, at noon.\n',
      attachments: [{ name: 'mail.txt', size: 14 }],
    },
  });
  // The server is asked too, since the script's own word that nothing was sent is not enough.
  expect(mail.sent).toEqual([]);
  expect((await run('smtp', ...args, '--confirmed')).answer).toMatchObject({
    sent: true,
    accepted: ['bob@example.com'],
  });
  // The reply names the Message-ID of Lunch, by which mail programs group a conversation.
  expect(mail.sent).toMatchObject([{ to: ['bob@example.com'], raw: expect.stringMatching(/In-Reply-To: <1@x>/) }]);
});

test('keeps accounts to the user, and reads those of earlier versions', async () => {
  const file = room.at('data/SKILLs', ID, 'accounts.json');
  // Earlier tests have saved accounts, and this file would take precedence over the old settings.
  fs.rmSync(file, { force: true });
  const { email, password, imapPort } = mail.account;
  const env = {
    IMAP_HOST: '127.0.0.1',
    IMAP_PORT: `${imapPort}`,
    IMAP_USER: email,
    IMAP_PASS: password,
    IMAP_TLS: 'false',
  };
  expect(await ask('skills:setConfig', ID, env)).toEqual({ success: true });
  // The mask leaves only the permission bits, without those for the file type.
  expect(fs.statSync(room.at('data/SKILLs', ID, '.env')).mode & 0o777).toBe(0o600);
  expect(await ask('skills:getConfig', ID)).toEqual({ success: true, config: env });
  expect((await run('imap', 'list')).answer.total).toBe(2);
  const { config } = await ask('skills:getEmailAccountsConfig', ID);
  expect(config).toMatchObject({ defaultAccountId: 'default', accounts: [{ id: 'default', email, password }] });
  // Looking at old settings converts them in memory and must not create the new file.
  expect(fs.existsSync(file)).toBe(false);

  // Written as it is, the value would add a second line that sets IMAP_HOST. The whole request
  // fails, and the settings stay as they were.
  expect(await ask('skills:setConfig', ID, { A: 'x\nIMAP_HOST=evil' })).toMatchObject({ success: false });
  expect(await ask('skills:getConfig', ID)).toEqual({ success: true, config: env });
  await save({ email: 'a@b' });
  expect(fs.statSync(file).mode & 0o777).toBe(0o600);
  // Half a file must be reported as an error. The old settings are still there but must not
  // silently take its place.
  fs.writeFileSync(file, '{');
  expect(await ask('skills:getEmailAccountsConfig', ID)).toMatchObject({ success: false, error: expect.any(String) });
});
