/*
 * Builds the entries of the account menu from the sign-in state and the profile summary in the
 * store. Credits, the reward and the campaign appear only if the summary has them, while the
 * portal pages and logout are there in every case. Each portal entry opens its page and then
 * reports whether that worked; the reward entry hands over to the parent instead.
 */
import { AuthSessionStatus } from '@shared/accounts/session';
import {
  authService,
  getPortalCreditsResetActivityUrl,
  getPortalInvitationUrl,
  getPortalProfileUrl,
  getPortalRechargeUrl,
  openPortalUrl,
} from '@window/services/auth';
import { t, useLanguage } from '@window/services/i18n';
import { store, useAppSelector } from '@window/state/store';
import { MenuItem, MenuSeparator } from '@window/widgets';
import { ChartNoAxesColumn, CreditCard, Gift, LogOut, RotateCcw, UserPlus } from 'lucide-react';
import { reportAccountMenuAction } from './analytics';
import { CreditItemRow } from './CreditItemRow';
import { getFinalRewards } from './finalReward';

/** What the account menu holds: the credits, the account's pages and the way out. */
export function UserMenu({ onOpenFinalReward }: { onOpenFinalReward(): void }) {
  const isEn = useLanguage() === 'en';
  const { sessionStatus, profileSummary } = useAppSelector(({ auth }) => auth);
  // A profile that has not arrived reads as an empty list, which also leaves out the separator
  // below it.
  const creditItems = profileSummary?.creditItems ?? [];
  const campaign = profileSummary?.creditsResetCampaign;
  // Only the first reward is offered; with none this is undefined and the entry is left out.
  const [reward] = getFinalRewards(campaign);
  // Called during rendering, this merely returns the handler. The page opens when the entry is
  // selected, and the report waits for the outcome.
  const open = (actionType: string, url: string) => async () =>
    reportAccountMenuAction(actionType, (await openPortalUrl(url)) ? 'success' : 'failed');
  return (
    <>
      {sessionStatus === AuthSessionStatus.TemporarilyUnavailable && (
        <p className="w-60 px-2 py-1 text-small text-text-muted">{t('authUnavailable')}</p>
      )}
      {creditItems.length > 0 && (
        <>
          <ul className="w-60">
            {creditItems.map((item, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two items may be equal, and none has a state
              <CreditItemRow key={index} item={item} isEn={isEn} />
            ))}
          </ul>
          <MenuSeparator />
        </>
      )}
      {reward && (
        <MenuItem icon={<Gift size={16} />} onSelect={onOpenFinalReward}>
          {t('authFinalReward')}
        </MenuItem>
      )}
      <MenuItem icon={<ChartNoAxesColumn size={16} />} onSelect={open('open_usage_overview', getPortalProfileUrl())}>
        {t('authUsageOverview')}
      </MenuItem>
      <MenuItem icon={<CreditCard size={16} />} onSelect={open('open_recharge', getPortalRechargeUrl())}>
        {t('authRecharge')}
      </MenuItem>
      <MenuItem icon={<UserPlus size={16} />} onSelect={open('open_invitation', getPortalInvitationUrl())}>
        {t('authInvite')}
      </MenuItem>
      {campaign && (
        <MenuItem
          icon={<RotateCcw size={16} />}
          onSelect={open('open_credits_reset_campaign', getPortalCreditsResetActivityUrl())}
        >
          {t('authCreditsReset')}
        </MenuItem>
      )}
      <MenuSeparator />
      <MenuItem icon={<LogOut size={16} />} onSelect={logOut}>
        {t('authLogout')}
      </MenuItem>
    </>
  );
}

async function logOut(): Promise<void> {
  // Taken before the logout and handed to the report, which would otherwise read the store
  // afterwards and describe the state that the logout left behind.
  const { auth } = store.getState();
  const isOut = await authService.logout();
  reportAccountMenuAction('logout', isOut ? 'success' : 'failed', auth);
}
