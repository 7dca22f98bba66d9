/*
 * Picks the first campaign card that this user has not dismissed and shows it in the same grid
 * cell as the banner. Dismissals are kept in page storage under the card's key.
 */
import { useLanguage } from '@window/services/i18n';
import { pageStorage } from '@window/services/pageStorage';
import { useAppSelector } from '@window/state/store';
import { useState } from 'react';
import { getUserKey } from '../userKey';
import { CreditsResetCampaignFloat } from './CreditsResetCampaignFloat';
import { listCampaignCards } from './campaignCards';
import { SidebarAdBanner } from './SidebarAdBanner';

const DISMISSED = '1';

/** Above the foot of the sidebar: a campaign for this user, else the banners for everybody. Both share one place. */
export function AccountCards() {
  // Called only so that the cards are drawn again when the language changes.
  useLanguage();
  const auth = useAppSelector(state => state.auth);
  const [, redraw] = useState(0);
  const card = listCampaignCards(auth.profileSummary, getUserKey(auth)).find(
    ({ storageKey }) => pageStorage.read(storageKey) !== DISMISSED,
  );
  const dismiss = (storageKey: string) => {
    pageStorage.write(storageKey, DISMISSED);
    // Writing to storage does not make React render, so the counter forces it; the search above
    // then passes over the dismissed card.
    redraw(count => count + 1);
  };
  return (
    <div className="grid px-2 pb-2 empty:hidden *:col-start-1 *:row-start-1">
      <SidebarAdBanner hidden={!!card} />
      {card && <CreditsResetCampaignFloat key={card.storageKey} card={card} onClose={() => dismiss(card.storageKey)} />}
    </div>
  );
}
