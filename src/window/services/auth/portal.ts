import { store } from '@window/state/store';
import { t } from '../i18n';
import { showErrorToast } from '../windowEvents';

/** The pages of the user's account, which open in their browser. */

const page = (path: string) => `${store.getState().auth.service?.portal}${path}`;

export const getPortalLoginUrl = () => page('/login');
export const getPortalPricingUrl = () => page('/pricing');
export const getPortalProfileUrl = () => page('/profile/detail?tab=usage');
export const getPortalRechargeUrl = () => page('/profile/detail?tab=recharge');
export const getPortalInvitationUrl = () => page('/profile/detail?tab=invitation');
export const getPortalCreditsResetActivityUrl = (campaignCode?: string) =>
  page(`/credits-reset${campaignCode ? `?campaign=${encodeURIComponent(campaignCode)}` : ''}`);

/** Returns whether the page was opened. Tells the user if not. */
export async function openPortalUrl(url: string): Promise<boolean> {
  const answer = await window.desktopBridge.shell.openExternal(url).catch(() => undefined);
  if (!answer?.success) showErrorToast(t('browserNotOpened'));
  return answer?.success === true;
}
