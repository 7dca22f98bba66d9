import { getDomain } from 'tldts';

const LOCAL_HOST = /^(?:localhost|.+\.localhost|127(?:\.\d{1,3}){3}|0\.0\.0\.0|\[::1\])$/;

/** Returns the part of a host name that all pages of one owner share. Cookies are kept by it. */
export const siteOfHost = (host: string): string => getDomain(host, { allowPrivateDomains: true }) ?? host;

export const siteOf = (url: string): string => (URL.canParse(url) ? siteOfHost(new URL(url).hostname) : '');

/** Whether a page comes from this machine. */
export const isLocal = (url: string): boolean => URL.canParse(url) && LOCAL_HOST.test(new URL(url).hostname);
