/*
 * Loads the mail accounts, keeps them for the page and writes them back. Typed text is only shown
 * and noted in `unsaved` until saveTyped runs; other changes go straight to persistConfig. Each
 * write carries the whole config, so it includes text typed so far. All changes build on `latest`,
 * which load fills first, so none may be called before that. Connection tests run beside this and
 * change no account.
 */
import type { EmailConnectivityTest, EmailSkillAccount, EmailSkillAccountsConfig } from '@shared/skills/email';
import { reportAnalytics } from '@window/services/analytics';
import { emailAccounts } from '@window/services/skills';
import { useEffect, useRef, useState } from 'react';
import {
  buildEmailSkillAnalyticsParams,
  createEmptyAccount,
  getChangedAccountKeys,
  nextAccountId,
  normalizeConfig,
} from './rules/accounts';

type Changes = Partial<EmailSkillAccount>;

/**
 * The mail accounts with everything that the page changes. Changes show at once and are stored one after the other, so
 * the last one wins.
 */
export function useEmailAccounts() {
  const [config, setConfig] = useState<EmailSkillAccountsConfig>();
  const [hasLoadFailed, setHasLoadFailed] = useState(false);
  const [hasSaveFailed, setHasSaveFailed] = useState(false);
  const [activeId, setActiveId] = useState<string>();
  // Kept by account id, so a result is there again when its account is reopened.
  const [tests, setTests] = useState<Record<string, EmailConnectivityTest>>({});
  // One value for the whole page, so only one test runs at a time, whichever account it is for.
  const [testingId, setTestingId] = useState<string>();
  const [hasTestFailed, setHasTestFailed] = useState(false);

  /** Newer than the state while several changes come in one go. */
  const latest = useRef<EmailSkillAccountsConfig>(undefined);
  // The end of the queue of writes; the resolved promise lets the first one start.
  const lastWrite = useRef<Promise<unknown>>(Promise.resolve());
  /** Typed, but not stored yet. */
  const unsaved = useRef<Changes>({});

  // The ref changes at once, the state only with the next render. A second change in the same
  // event would otherwise start from the old accounts and drop the first.
  const show = (next: EmailSkillAccountsConfig) => {
    latest.current = next;
    setConfig(next);
  };

  const load = async () => {
    setHasLoadFailed(false);
    const { config, error } = await emailAccounts.getEmailAccountsConfig();
    if (error) setHasLoadFailed(true);
    else show(normalizeConfig(config));
  };

  // Shows the normalized config before it is stored, so the page doesn't wait. If storing fails,
  // the change stays visible and hasSaveFailed is set.
  const persistConfig = async (next: EmailSkillAccountsConfig, changedKeys = '') => {
    const normalized = normalizeConfig(next);
    // The usage event describes the opened account or, from the list, the default one.
    const account = findAccount(normalized, activeId) ?? findAccount(normalized, normalized.defaultAccountId);
    show(normalized);
    // Starts only after the write before it has ended. Written side by side, an older config could
    // arrive last and replace the newer one.
    const write = lastWrite.current.then(() => emailAccounts.setEmailAccountsConfig(normalized));
    lastWrite.current = write;
    const isStored = await write;
    setHasSaveFailed(!isStored);
    // Only stored changes are reported, and only those with a key.
    if (!isStored || !changedKeys) return;
    const fields = buildEmailSkillAnalyticsParams(normalized, account);
    reportAnalytics({ action: 'vudizizad_email_skill_settings_saved', ...fields, changedKeys });
  };

  const apply = (id: string, changes: Changes) => {
    const { accounts, ...rest } = latest.current!;
    // Copies the changed account and the list instead of altering them, so React sees a new
    // config. An unknown id changes nothing.
    return { ...rest, accounts: accounts.map(each => (each.id === id ? { ...each, ...changes } : each)) };
  };

  /** Stores what was typed. */
  const saveTyped = () => {
    const changes = unsaved.current;
    if (Object.keys(changes).length === 0) return;
    // Emptied before the write starts, so that a blur followed by closing the page doesn't store
    // the same text twice.
    unsaved.current = {};
    void persistConfig(latest.current!, getChangedAccountKeys(changes));
  };

  // The cleanup below belongs to the first render and would call that render's saveTyped, which
  // still sees no opened account. The ref leads it to the newest one.
  const latestSaveTyped = useRef(saveTyped);
  latestSaveTyped.current = saveTyped;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => {
    void load();
    // Stores text that was still unsaved when the page closed.
    return () => latestSaveTyped.current();
  }, []);

  return {
    /** Undefined until the accounts were read. */
    config,
    hasLoadFailed,
    load,
    hasSaveFailed,
    active: config && findAccount(config, activeId),
    test: activeId === undefined ? undefined : tests[activeId],
    isTesting: testingId !== undefined,
    hasTestFailed,
    saveTyped,

    openAccountDetail(id: string) {
      setHasTestFailed(false);
      setActiveId(id);
    },

    backToOverview() {
      // Does nothing if leaving the field has already stored the text.
      saveTyped();
      setActiveId(undefined);
    },

    /** For text fields, which are stored once the user leaves them. */
    updateAccount(id: string, changes: Changes) {
      // Collects the fields typed in since the last write. Only their names are used later; the
      // values to store are in `latest`.
      Object.assign(unsaved.current, changes);
      // Not normalized here: a name that the user clears to type a new one would be filled in
      // again at once.
      show(apply(id, changes));
    },

    changeAccount(id: string, changes: Changes) {
      void persistConfig(apply(id, changes), getChangedAccountKeys(changes));
    },

    handleAddAccount() {
      const { accounts, defaultAccountId } = latest.current!;
      const id = nextAccountId(accounts);
      // The name counts the accounts, while the id avoids those taken. Beside 'account-1' and
      // 'account-3' the new account is number 3 by name and has the id 'account-4'.
      const account = { ...createEmptyAccount(accounts.length + 1), id };
      setActiveId(id);
      const next = { version: 1 as const, defaultAccountId: defaultAccountId || id, accounts: [...accounts, account] };
      void persistConfig(next, 'account_added');
    },

    deleteAccount(id: string) {
      // The default may now point to the deleted account; normalizeConfig picks another one before
      // the write.
      const { accounts, ...rest } = latest.current!;
      void persistConfig({ ...rest, accounts: accounts.filter(account => account.id !== id) }, 'account_deleted');
    },

    async handleConnectivityTest(account: EmailSkillAccount) {
      if (testingId !== undefined) return;
      setHasTestFailed(false);
      setTestingId(account.id);
      const result = await emailAccounts.testEmailAccountConnectivity(account);
      // '' if there was no result or it lacks that check.
      const levelOf = (code: string) => result?.checks.find(check => check.code === code)?.level ?? '';
      reportAnalytics({
        action: 'vudizizad_email_skill_connection_tested',
        ...buildEmailSkillAnalyticsParams(latest.current!, account),
        result: result?.verdict ?? 'fail',
        imapResult: levelOf('imap_connection'),
        smtpResult: levelOf('smtp_connection'),
      });
      // Builds on the current results, because those from before the await may be outdated.
      if (result) setTests(tests => ({ ...tests, [account.id]: result }));
      else setHasTestFailed(true);
      setTestingId(undefined);
    },
  };
}

const findAccount = ({ accounts }: EmailSkillAccountsConfig, id?: string) => accounts.find(each => each.id === id);
