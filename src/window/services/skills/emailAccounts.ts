/*
 * Reads, stores and tests mail accounts through the desktop bridge, under the id of the email
 * skill. Refused answers and thrown errors both end in a return value, so callers check the result
 * instead of catching. The debug entries describe accounts by counts, ids and flags.
 */
import { errorText } from '@shared/errorText';
import {
  EMAIL_SKILL_ID,
  type EmailConnectivityTest,
  type EmailSkillAccount,
  type EmailSkillAccountsConfig,
} from '@shared/skills/email';
import { store } from '@window/state/store';

/** Never the accounts themselves, which contain passwords. */
const countsOf = ({ accounts, defaultAccountId }: EmailSkillAccountsConfig) => ({
  accountCount: accounts.length,
  enabledAccountCount: accounts.filter(({ enabled }) => enabled).length,
  defaultAccountId,
});

/** The mail accounts of the agents. Whoever gets an `error` must not write, since accounts may be there. */
export const emailAccounts = {
  async getEmailAccountsConfig(): Promise<{ config: EmailSkillAccountsConfig; error?: string }> {
    const empty: EmailSkillAccountsConfig = { version: 1, defaultAccountId: '', accounts: [] };
    // Passes the error on only if the skill is in the store's list. Otherwise the empty config
    // comes back alone and reads as having no accounts, which leaves the caller free to write.
    const fail = (error: string) => {
      console.warn('[EmailSkill] failed to load email accounts config', error);
      // Looked up after the failure, so it reflects the list at that moment and not when loading
      // began.
      const isInstalled = store.getState().skill.skills.some(({ id }) => id === EMAIL_SKILL_ID);
      return { config: empty, ...(isInstalled && { error }) };
    };
    try {
      console.debug('[EmailSkill] loading email accounts config', EMAIL_SKILL_ID);
      const answer = await window.desktopBridge.skills.getEmailAccountsConfig(EMAIL_SKILL_ID);
      if (!answer.success) return fail(answer.error);
      console.debug('[EmailSkill] loaded email accounts config', countsOf(answer.config));
      return { config: answer.config };
    } catch (error) {
      return fail(errorText(error));
    }
  },

  /** Returns whether it was stored. */
  async setEmailAccountsConfig(config: EmailSkillAccountsConfig): Promise<boolean> {
    try {
      console.debug('[EmailSkill] saving email accounts config', countsOf(config));
      const answer = await window.desktopBridge.skills.setEmailAccountsConfig(EMAIL_SKILL_ID, config);
      if (!answer.success) console.warn('[EmailSkill] failed to save email accounts config', answer.error);
      // A refusal is logged and gives false, just as a thrown error does below.
      return answer.success;
    } catch (error) {
      console.error('Failed to set email accounts config:', error);
      return false;
    }
  },

  /** Returns undefined if the test could not be made. */
  async testEmailAccountConnectivity(account: EmailSkillAccount): Promise<EmailConnectivityTest | undefined> {
    try {
      const { id, email, password, imapHost, smtpHost } = account;
      // Turns the values into booleans, so the log tells which fields are filled in and not what
      // they contain.
      const known = { hasEmail: !!email, hasPassword: !!password, hasImapHost: !!imapHost, hasSmtpHost: !!smtpHost };
      console.debug('[EmailSkill] testing email account connectivity', { accountId: id, ...known });
      const answer = await window.desktopBridge.skills.testEmailAccountConnectivity(EMAIL_SKILL_ID, account);
      if (answer.success) {
        console.debug('[EmailSkill] email account connectivity test completed', answer.result.verdict);
        // The verdict is not examined here. An unfavourable one is returned like any other, and
        // the caller has to read it.
        return answer.result;
      }
      console.warn('[EmailSkill] email account connectivity test failed', answer.error);
    } catch (error) {
      console.error('Failed to test email account connectivity:', error);
    }
    // Reached after a refused answer as well as after a thrown error.
    return undefined;
  },
};
