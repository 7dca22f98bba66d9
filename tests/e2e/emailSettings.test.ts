/*
 * Drives the settings page for mail accounts by keyboard, against local mail servers, and compares
 * the outcome with the accounts file on disk. The setup writes the agreement to privacy and a
 * provider into the store, then reloads the page so that it takes both up. The second test goes on
 * where the first one ends, with the settings open and an accounts file in place.
 */
import fs from 'node:fs';
import path from 'node:path';
import { arrowTo, tabTo } from '@support/keyboard';
import { startMailServers } from '@support/mailServers';
import { until } from '@support/until';
import { userOf } from '@support/user';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, test } from 'vitest';

let workbench: Workbench;
let mail: Awaited<ReturnType<typeof startMailServers>>;

beforeAll(async () => {
  mail = await startMailServers([]);
  workbench = await startWorkbench();
  await workbench.page.evaluate(async () => {
    await window.desktopBridge.store.set('privacy_agreed', true);
    // Something to work with, so that no welcome page stands in the way.
    const provider = { enabled: true, apiKey: 'k', baseUrl: 'http://127.0.0.1:9', models: [{ id: 'm', name: 'M' }] };
    const config = { language: 'en', language_initialized: true, providers: { custom_0: provider } };
    await window.desktopBridge.store.set('app_config', config);
  });
  await workbench.page.reload();
});
afterAll(async () => {
  await workbench.stop();
  await mail.stop();
});

const { see, key, isFocused, go, writeInto } = userOf(() => workbench.page);

async function openPage() {
  // New keys restart the engine. Meanwhile a notice holds the focus.
  await workbench.engineRuns();
  await go('Settings');
  await workbench.page.waitForSelector('[aria-modal="true"]:focus-within');
  await tabTo(workbench.page, 'General');
  await arrowTo(workbench.page, 'Email', 'ArrowDown');
}
const file = () => path.join(workbench.userData, 'SKILLs/imap-smtp-email/accounts.json');
const stored = () => JSON.parse(fs.readFileSync(file(), 'utf8')).accounts;

test('a mail account is set up by keyboard, and its test says what is wrong until it is right', async () => {
  const { account } = mail;
  await openPage();
  await go('Add account');
  await isFocused('All accounts');
  await writeInto('Email address', account.email);
  await writeInto('Password', 'wrong');
  await go('Servers and more');
  // Both ports carry the same label, so each one is written right after its own server, and the
  // order of these lines matters.
  await writeInto('Incoming server', account.imapHost);
  await writeInto('Port', `${account.imapPort}`);
  await writeInto('Outgoing server', account.smtpHost);
  await writeInto('Port', `${account.smtpPort}`);
  // Turns the encryption off, which is why imapTls is false in the file at the end.
  await go('Encrypt the connection for incoming mail', 'Space');
  await go('Test connection');
  // The result stands in two list items, and with the wrong password both have to turn out badly.
  await until(() => workbench.page.evaluate(() => document.querySelectorAll('li .text-danger').length === 2), 'a no');
  await writeInto('Password', account.password);
  // Enter in the password field runs the test again, with no way back to the button.
  await key('Enter');
  await until(() => workbench.page.evaluate(() => document.querySelectorAll('li .text-success').length === 2), 'a yes');
  await go('Let agents use it', 'Space');
  await go('All accounts');
  await isFocused('Account 1');
  await see('ann@example.com');
  // The page can show the account before the file has it, so the file is waited for.
  await until(() => stored()[0].enabled, 'the account in its file');
  expect(stored()).toMatchObject([{ ...account, id: 'account-1', imapTls: false }]);
});

test('accounts that cannot be read are left alone', async () => {
  await key('Escape');
  fs.writeFileSync(file(), '{"accounts": [');
  await openPage();
  await see('The mail accounts could not be read');
  fs.writeFileSync(file(), JSON.stringify({ accounts: [{ id: 'mine', name: 'Mine' }] }));
  await go('Try again');
  await see('Mine');
  // The first Delete asks back with the focus on Cancel, and the second one, given in that
  // question, carries it out.
  await go('Delete');
  await isFocused('Cancel');
  await go('Delete');
  await see('No mail accounts yet');
  await until(() => stored().length === 0, 'the end of the account');
});
