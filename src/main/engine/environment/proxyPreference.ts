import type { Shell } from '@shell/types';
import type { SystemProxy } from './systemProxy';

export type ApplyProxyPreference = (useSystemProxy: boolean) => Promise<void>;

/** Switches the system's proxy on or off, for the program and for processes started from now on. */
export function createProxyPreference(net: Shell['net'], systemProxy: SystemProxy): ApplyProxyPreference {
  return async useSystemProxy => {
    systemProxy.setSystemProxyEnabled(useSystemProxy);
    try {
      net.setProxyMode(useSystemProxy ? 'system' : 'direct');
    } catch (error) {
      console.error('[Main] Failed to apply session proxy mode:', error);
    }
    if (!useSystemProxy) {
      systemProxy.restoreOriginalProxyEnv();
      console.log('[Main] System proxy disabled (direct mode).');
      return;
    }
    const { proxyUrl, targetUrl } = await systemProxy.resolveSystemProxyUrlForTargets();
    // The user has switched it off in the meantime.
    if (!systemProxy.isSystemProxyEnabled()) return;
    systemProxy.applySystemProxyEnv(proxyUrl);
    if (proxyUrl) console.log(`[Main] System proxy enabled for process env via ${targetUrl}:`, proxyUrl);
    else console.log('[Main] System proxy mode enabled, but no proxy endpoint was resolved (DIRECT).');
  };
}
