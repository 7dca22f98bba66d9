import { VORLO_CODE_SITE_URL } from '@shared/serviceAddresses';
import { parseUrl } from '@shared/url';

const RETURN_DELAY_MS = 900;

/** The page that the browser shows after a sign-in. With a return address it soon goes there. */
export function callbackPage(isSuccess: boolean, message: string, returnTo?: string): string {
  const way = returnTo
    ? `<p class="hint">页面将自动返回 Kelvra Vorlo Code 登录页。</p><a href="${escapeHtml(returnTo)}">立即返回</a>
<script>setTimeout(() => location.replace(${JSON.stringify(returnTo).replaceAll('<', '\\u003c')}), ${RETURN_DELAY_MS})</script>`
    : '';
  return `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Kelvra Vorlo Code 登录</title>
<style>
:root { color-scheme: light dark; font-family: system-ui, sans-serif }
body { min-height: 100vh; margin: 0; display: grid; place-items: center; background: light-dark(#f8f9fb, #0f1117) }
main { max-width: 24rem; padding: 2rem; border-radius: 1rem; text-align: center; background: light-dark(#fff, #1a1d26) }
h1 { font-size: 1.25rem; color: ${isSuccess ? 'light-dark(#15803d, #4ade80)' : 'light-dark(#b91c1c, #f87171)'} }
.hint { font-size: .875rem; opacity: .7 }
</style>
</head>
<body><main><h1>${isSuccess ? '登录成功' : '登录失败'}</h1><p>${escapeHtml(message)}</p>${way}</main></body>
</html>`;
}

/** Only returns addresses of the maker's site and of this computer, so that nobody can send the browser elsewhere. */
export function resolveSafeReturnTo(address: string): string | undefined {
  const url = parseUrl(address);
  if (!url || !['http:', 'https:'].includes(url.protocol)) return undefined;
  const site = new URL(VORLO_CODE_SITE_URL).hostname;
  const isSafe = [site, '127.0.0.1', 'localhost'].includes(url.hostname) || url.hostname.endsWith(`.${site}`);
  return isSafe ? url.href : undefined;
}

const ENTITIES: Record<string, string> = { '<': '&lt;', '>': '&gt;', '&': '&amp;', '"': '&quot;' };
const escapeHtml = (text: string) => text.replace(/[<>&"]/g, character => ENTITIES[character]!);
