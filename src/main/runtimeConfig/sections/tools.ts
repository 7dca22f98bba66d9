/*
 * Turns the user's browser and web access settings into two parts of the runtime's configuration,
 * the managed browser and the web tools. The values are computed from the arguments alone, apart
 * from asking `systemProxy` for its current state.
 */
import { normalizeBrowserHostnamePolicyList } from '@shared/browser';
import { BrowserNetworkMode, type BrowserWebAccessConfig } from '@shared/browser/webAccess';
import type { ToolsConfig } from '@shared/runtime';
import { parseUrl } from '@shared/url';
import type { ConfigSources } from '../types';

/**
 * An empty list gives an empty object, so spreading the result adds no key.
 */
const whenFilled = <Name extends string>(name: Name, list: string[]) => (list.length ? { [name]: list } : {});

export function buildBrowserConfig(settings: BrowserWebAccessConfig, systemProxy: ConfigSources['systemProxy']) {
  const allowed = normalizeBrowserHostnamePolicyList(settings.allowedHostnames);
  const blocked = whenFilled('blockedHostnames', normalizeBrowserHostnamePolicyList(settings.blockedHostnames));
  // In strict mode the same allowed names go into both host name lists. In other modes they are
  // left out, while the blocked names are passed on regardless of the mode.
  const isStrict = settings.networkMode === BrowserNetworkMode.Strict;
  return {
    enabled: true,
    defaultProfile: 'openclaw',
    evaluateEnabled: settings.evaluateEnabled,
    headless: settings.headless,
    ...whenFilled('extraArgs', buildManagedBrowserProxyExtraArgs(settings, systemProxy)),
    ssrfPolicy: {
      dangerouslyAllowPrivateNetwork: !isStrict,
      ...(isStrict && { ...whenFilled('allowedHostnames', allowed), ...whenFilled('hostnameAllowlist', allowed) }),
      ...blocked,
    },
  };
}

function buildManagedBrowserProxyExtraArgs(
  settings: BrowserWebAccessConfig,
  systemProxy: ConfigSources['systemProxy'],
): string[] {
  const follows = settings.followGlobalProxy && settings.networkMode === BrowserNetworkMode.ProxyCompatible;
  // The first empty step ends the chain, so a proxy that is off, missing or blank gives no
  // argument.
  const proxy = follows && systemProxy.isSystemProxyEnabled() && systemProxy.getActiveSystemProxyUrl()?.trim();
  return proxy ? [`--proxy-server=${withoutCredentials(proxy)}`] : [];
}

/** The browser asks the user for them. It ignores credentials in this option. */
function withoutCredentials(address: string): string {
  const url = parseUrl(address);
  // `host` includes a port other than the protocol's default, so the shortened address still leads
  // to the same proxy port.
  return url?.username || url?.password ? `${url.protocol}//${url.host}` : address;
}

export function buildWebToolsConfig({ webFetch }: BrowserWebAccessConfig): ToolsConfig {
  const { enabled, readability, timeoutSeconds, maxRedirects, maxChars, userAgent } = webFetch;
  return {
    deny: [],
    loopDetection: { enabled: true },
    web: {
      search: { enabled: false },
      fetch: {
        enabled,
        readability,
        timeoutSeconds,
        maxRedirects,
        maxChars,
        userAgent,
        ssrfPolicy: webFetch.allowRfc2544BenchmarkRange && { allowRfc2544BenchmarkRange: true },
      },
    },
  };
}
