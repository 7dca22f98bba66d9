/*
 * Answers the page's questions about the program itself, such as its version, locale and the
 * services on offer, and prints the page's log lines and network changes on the main process's
 * console. Version, locale and services are looked up at each question, not once at registration.
 */
import { getAccountService } from '@main/accounts';
import type { MainBridge } from '@main/bridge';
import { getClawHubUrl } from '@main/skills';
import { getProviderSignIns, isOffered } from '@shared/accounts/providerSignIn';
import { appInfo, log, networkStatus } from '@shared/app/bridge';
import type { Shell } from '@shell/types';

const LEVELS = ['error', 'warn', 'info', 'debug'] as const;

export function registerAppRequests({ answer }: MainBridge, { app }: Shell) {
  answer(appInfo.getVersion, () => app.version);
  answer(appInfo.getServices, () => {
    const { minimax, xai } = getProviderSignIns(process.env);
    // `minimax` goes out as its whole entry or null, `xai` only as a yes or no.
    return {
      clawHub: getClawHubUrl(),
      account: getAccountService(),
      minimax: isOffered(minimax) ? minimax : null,
      xai: isOffered(xai),
    };
  });
  answer(appInfo.getSystemLocale, () => app.locale);
  answer(appInfo.relaunch, () => {
    app.relaunch();
    app.quit();
  });
  answer(log.fromRenderer, (level, tag, message) => {
    // An unknown level falls back to info, so `console` is only indexed by a name from LEVELS:
    // "trace" prints through `console.info`.
    const known = LEVELS.find(name => name === level) ?? 'info';
    console[known](`[${tag}] ${message}`);
  });
  answer(networkStatus.send, status => console.log(`[Network] The window is ${status}.`));
}
