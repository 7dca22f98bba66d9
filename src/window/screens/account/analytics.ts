import { reportAnalytics } from '@window/services/analytics';
import { log } from '@window/services/log';
import { store } from '@window/state/store';

const ACCOUNT_MENU_ANALYTICS_SOURCE = 'sidebar_account_menu';

/** What the user did with the account controls. `account` is the one that they did it with. */
export function reportAccountMenuAction(
  actionType: string,
  result?: 'success' | 'failed',
  { isLoggedIn, profileSummary } = store.getState().auth,
): void {
  log('debug', 'LoginButton', 'reporting account menu analytics');
  const creditItemCount = profileSummary?.creditItems.length ?? 0;
  void reportAnalytics({
    action: 'vudizizad_account_menu_action',
    source: ACCOUNT_MENU_ANALYTICS_SOURCE,
    actionType,
    result,
    isLoggedIn,
    ...(isLoggedIn && { hasCredits: creditItemCount > 0, creditItemCount }),
  });
}
