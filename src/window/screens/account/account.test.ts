// @vitest-environment happy-dom
import { readProfileSummary } from '@window/services/auth/profileSummary';
import { i18nService } from '@window/services/i18n';
import { afterEach, expect, test } from 'vitest';
import { getSubscriptionBadge } from './CreditItemRow';
import { getSidebarBannerStorageKey, readBanners } from './cards/banners';
import { listCampaignCards } from './cards/campaignCards';
import { getFinalRewards, getFinalRewardText } from './finalReward';
import { formatDate, formatExpiry } from './format';
import { getUserKey } from './userKey';

const speak = (language: 'zh' | 'en') => i18nService.setLanguage(language, { persist: false });
// The language belongs to a shared service, so a test that ends in Chinese would carry it into the
// next one.
afterEach(() => speak('en'));

// A full moment is shortened to its day, written differently in each language. A bare month and an
// empty text come back unchanged in both.
test.each([
  ['2026-07-05T00:00:00Z', '2026-07-05', '7月5日'],
  ['2026-07', '2026-07', '2026-07'],
  ['', '', ''],
])('%j ends on %j, in Chinese on %j', (moment, english, chinese) => {
  speak('en');
  expect(formatExpiry(moment)).toBe(english);
  speak('zh');
  expect(formatExpiry(moment)).toBe(chinese);
});

test('what is no date is shown as it came', () => {
  expect(formatDate('soon')).toBe('soon');
});

test('a plan wears the badge of its name, the best one first', () => {
  // The third and fourth names repeat a badge on purpose: "Advanced" must match its Chinese
  // counterpart, and "Standard Pro" must count as pro although it also says standard.
  const badges = ['专业版', '进阶版', 'Advanced', 'Standard Pro', 'Standard', 'Gift'].map(getSubscriptionBadge);
  const [pro, advanced, alsoAdvanced, alsoPro, standard, none] = badges;
  expect([alsoPro, alsoAdvanced, none]).toEqual([pro, advanced, undefined]);
  // Rules out that every lookup gave the same result, such as undefined, which the check above
  // would accept.
  expect(new Set([pro, advanced, standard]).size).toBe(3);
});

/**
 * The first argument adds to or replaces fields of the campaign, while counts lie beside it at the
 * top of the profile.
 */
const summary = (campaign: object, counts = {}) =>
  readProfileSummary({
    id: 7,
    creditsResetCampaign: { campaignCode: 'spring', endAt: '2027-03', ...campaign },
    ...counts,
  });

test('the reward that ends first is offered, with texts of its own or usual ones', () => {
  const reward = (campaignCode: string, claimDeadline: string, presentation = {}) => ({
    ...{ campaignCode, claimDeadline, presentation },
    credits: 1500,
  });
  // The later deadline is listed first, so finding "soon" in front shows that the order comes from
  // claimDeadline and not from the input.
  const status = summary({ freeCreditsRewards: [reward('late', '2027-02'), reward('soon', '2027-01')] });
  const [first] = getFinalRewards(status.creditsResetCampaign);
  expect(first?.campaignCode).toBe('soon');
  speak('en');
  expect(getFinalRewardText(first!)).toEqual({
    creditsText: '1,500',
    title: '1,500 free credits for you',
    actionText: 'Claim 1,500 credits',
  });
  // A single reward in freeCreditsReward is found as well as a list, and its own English texts
  // replace the usual ones.
  const single = summary({ freeCreditsReward: reward('only', '2027-01', { titleEn: 'Thanks', actionTextEn: 'Take' }) });
  expect(getFinalRewardText(getFinalRewards(single.creditsResetCampaign)[0]!)).toMatchObject({
    title: 'Thanks',
    actionText: 'Take',
  });
});

// Each row gives a summary and the expected cards as key and expiry. A reset count without a
// campaign yields no card. Listed resets come out with the earlier expiry first, here a before b.
// If resets are only counted, one card takes the campaign's own code and end, and it goes before a
// promo that is available too.
test.each([
  ['nobody has a campaign', readProfileSummary({ availableResetCount: 1 }), []],
  [
    'there are resets',
    summary({
      resetEntitlements: [
        { campaignCode: 'b', expiresAt: '2027-02' },
        { campaignCode: 'a', expiresAt: '2027-01' },
      ],
    }),
    ['crubel-credits-card.7.reset.a 2027-01', 'crubel-credits-card.7.reset.b 2027-02'],
  ],
  [
    'a reset is only counted',
    summary({}, { availableResetCount: 1, availablePromoSubscriptionCount: 1 }),
    ['crubel-credits-card.7.reset.spring 2027-03'],
  ],
  [
    'there is a plan to take',
    summary({}, { availablePromoSubscriptionCount: 1 }),
    ['crubel-credits-card.7.promo.spring 2027-03'],
  ],
])('cards if %s', (_, profileSummary, expected) => {
  // There is no user here, so the 7 in the expected keys comes from the id of the summary.
  const cards = listCampaignCards(profileSummary, getUserKey({ user: null, profileSummary }));
  expect(cards.map(({ storageKey, expiresAt }) => `${storageKey} ${expiresAt}`)).toEqual(expected);
});

test('banners without a picture are passed over, and others have another key', () => {
  // The first ratio is 300 / 100 = 3, and a banner without a size falls back to 3.2. The empty
  // object and the bare number are skipped without an error.
  const banners = readBanners([{ imageUrl: 'a.png', imageWidth: 300, imageHeight: 100 }, { imageUrl: 'b.png' }, {}, 7]);
  expect(banners.map(({ aspectRatio }) => aspectRatio)).toEqual([3, 3.2]);
  // Leaving out one banner must change the key, so a key stored for one set does not match
  // another.
  expect(getSidebarBannerStorageKey(banners)).not.toBe(getSidebarBannerStorageKey(banners.slice(1)));
});
