import { escapeHtml } from '@shared/escapeHtml';
import { VORLO_CODE_SITE_URL } from '@shared/serviceAddresses';
import { parseUrl } from '@shared/url';
import { resultPage } from '../resultPage';

const RETURN_DELAY_MS = 900;

/** The page that the browser shows after a sign-in. With a return address it soon goes there. */
export function callbackPage(isSuccess: boolean, message: string, returnTo?: string): string {
  const way = returnTo
    ? `<p class="hint">页面将自动返回 Kelvra Vorlo Code 登录页。</p><a href="${escapeHtml(returnTo)}">立即返回</a>
<script>setTimeout(() => location.replace(${JSON.stringify(returnTo).replaceAll('<', '\\u003c')}), ${RETURN_DELAY_MS})</script>`
    : '';
  const heading = isSuccess ? '登录成功' : '登录失败';
  return resultPage({ language: 'zh-CN', title: 'Kelvra Vorlo Code 登录', heading, isSuccess, message, more: way });
}

/** Only returns addresses of the maker's site and of this computer, so that nobody can send the browser elsewhere. */
export function resolveSafeReturnTo(address: string): string | undefined {
  const url = parseUrl(address);
  if (!url || !['http:', 'https:'].includes(url.protocol)) return undefined;
  const site = new URL(VORLO_CODE_SITE_URL).hostname;
  const isSafe = [site, '127.0.0.1', 'localhost'].includes(url.hostname) || url.hostname.endsWith(`.${site}`);
  return isSafe ? url.href : undefined;
}
