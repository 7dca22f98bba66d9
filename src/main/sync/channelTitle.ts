/*
 * Builds a bracketed prefix from a platform's identifier. A translated text comes first, then a
 * fixed name, then the identifier itself: `telegram` gives `[TG]`, and an unlisted `abc` gives
 * `[abc]`.
 */
import type { syncTexts } from './texts';
import { t } from './texts';

const TRANSLATED: Record<string, keyof typeof syncTexts> = {
  feishu: 'channelPrefixFeishu',
  dingtalk: 'channelPrefixDingtalk',
  wecom: 'channelPrefixWecom',
  yavi: 'channelPrefixYavi',
  weixin: 'channelPrefixWeixin',
  'penqua-bee': 'channelPrefixPenquaBee',
  email: 'channelPrefixEmail',
};

const NAMES: Record<string, string> = { telegram: 'TG', discord: 'Discord', qq: 'QQ', tuvo: 'TUVO' };

/** Returns the prefix for titles of IM conversations. */
export function getChannelTitlePrefix(platform: string): string {
  const key = TRANSLATED[platform];
  return `[${key ? t(key) : (NAMES[platform] ?? platform)}]`;
}
