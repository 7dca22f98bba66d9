/*
 * Connects requests from the bridge to the files in which a skill keeps its settings. Each handler
 * turns the skill id into a directory through the store and hands that to a function which reads,
 * writes or tests there. The two handlers for stored accounts run inside warned, which logs a
 * failure and passes it on, and both connectivity requests end in the same test.
 */
import type { MainBridge } from '@main/bridge';
import { errorText } from '@shared/errorText';
import { skills as members } from '@shared/skills/bridge';
import type { EmailSkillAccountsConfig } from '@shared/skills/email';
import type { ScriptTools } from '../process/scripts';
import type { SkillStore } from '../store/skillStore';
import { buildLegacyEnvFromEmailAccount, readEmailAccounts, writeEmailAccounts } from './accounts';
import { testEmailConnectivity } from './connectivity';
import { readEnvFile, writeEnvFile } from './envFile';

/** Handles requests for the settings of skills, and for the accounts of the mail skill. */
export function registerSkillConfigRequests({ handle }: MainBridge, store: SkillStore, tools: ScriptTools): void {
  handle(members.getConfig, 'Failed to read skill config', id => ({ config: readEnvFile(store.resolveSkillDir(id)) }));
  handle(members.setConfig, 'Failed to write skill config', (id, config) =>
    writeEnvFile(store.resolveSkillDir(id), config),
  );

  handle(members.getEmailAccountsConfig, 'Failed to read email accounts config', id =>
    warned('[skills] Failed to read email accounts config', id, () => {
      const config = readEmailAccounts(store.resolveSkillDir(id));
      console.debug('[skills] Loaded email accounts config', id, countsOf(config));
      return { config };
    }),
  );
  handle(members.setEmailAccountsConfig, 'Failed to write email accounts config', (id, config) =>
    warned('[skills] Failed to write email accounts config', id, () => {
      // The log counts what the writing returned, not the config that came with the request.
      const written = writeEmailAccounts(store.resolveSkillDir(id), config);
      console.log('[skills] Saved email accounts config', id, countsOf(written));
    }),
  );

  const test = async (id: string, config: Record<string, string>) => ({
    result: await testEmailConnectivity(store.resolveSkillDir(id), config, tools),
  });
  handle(members.testEmailConnectivity, 'Failed to test email connectivity', test);
  // The mode stands last in the literal, so it wins over a value of the same name from the
  // account.
  handle(members.testEmailAccountConnectivity, 'Failed to test email connectivity', (id, account) =>
    test(id, { ...buildLegacyEnvFromEmailAccount(account), EMAIL_CONFIG_MODE: 'env' }),
  );
}

/**
 * The work has to be synchronous. A promise would leave the try block before it fails, and its
 * rejection would pass without the warning.
 */
function warned<Answer>(text: string, id: string, work: () => Answer): Answer {
  try {
    return work();
  } catch (error) {
    console.warn(text, id, errorText(error));
    throw error;
  }
}

/** The accounts themselves contain passwords. */
const countsOf = ({ accounts, defaultAccountId }: EmailSkillAccountsConfig) => ({
  accounts: accounts.length,
  enabled: accounts.filter(({ enabled }) => enabled).length,
  defaultAccountId,
});
