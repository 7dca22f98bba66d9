import type { WindowOptions } from '@shell/types';

/** The sign-in, the open platform, and the host of their scripts. */
const WECOM_AUTH_HOSTNAMES = ['work.weixin.qq.com', 'open.work.weixin.qq.com', 'wwcdn.weixin.qq.com'];

const isWecomAuthUrl = (url: string) => URL.canParse(url) && WECOM_AUTH_HOSTNAMES.includes(new URL(url).hostname);

/** The page talks to WeCom's sign-in, so that can't go to the user's browser as other addresses do. */
export const wecomPopup: WindowOptions['popup'] = url =>
  isWecomAuthUrl(url) ? { width: 950, height: 640, title: '企业微信授权', mayNavigate: isWecomAuthUrl } : undefined;
