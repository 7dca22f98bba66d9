/*
 * Starts the separate sign-ins and merges what they return into one `Accounts` object. Copilot and
 * the coding plan start first, because the handlers for outside requests need the token of the one
 * and the credentials of the other.
 */
import type { Main } from '@main/app/types';
import { getProviderSignIns } from '@shared/accounts/providerSignIn';
import { registerApiRequests } from './apiRequests';
import { startCodingPlan } from './codingPlan';
import { startCopilot } from './providerSignIn/copilot';
import { startOpenAISignIn } from './providerSignIn/openai';
import { startXaiSignIn } from './providerSignIn/xai';
import { startSession } from './session/start';
import type { AccountNeighbours, Accounts } from './types';

/** Signs the user in to their accounts, and sends the window's requests to outside services. */
export function startAccounts(main: Main, neighbours: AccountNeighbours): Accounts {
  const signIns = getProviderSignIns(process.env);
  const copilot = startCopilot(main, signIns.copilot);
  const { resolveCredentialRef, injectProviderCredential } = startCodingPlan(main);
  registerApiRequests({
    injectProviderCredential,
    bridge: main.bridge,
    fetch: main.shell.net.fetch,
    // Passes on just the token text; a failed refresh rejects and reaches whoever asked for it.
    refreshCopilotToken: async () => (await copilot.refreshCopilotTokenNow()).copilotToken,
  });
  // With spreads, a later member replaces an earlier one of the same name, so the parts must not
  // share names.
  return {
    ...startSession(main),
    ...startOpenAISignIn(main, signIns.openai),
    ...startXaiSignIn(main, signIns.xai, neighbours),
    copilot,
    resolveCredentialRef,
    getOpenClawTokenProxyPort: neighbours.getOpenClawTokenProxyPort,
  };
}
