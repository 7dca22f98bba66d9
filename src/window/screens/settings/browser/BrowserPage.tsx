/*
 * Connects the web access settings of the browser to the app settings and reports changes to
 * analytics. The form gets the stored value or the default, and its edits go back as one whole
 * object.
 */
import type { AppConfig } from '@shared/app/appConfig';
import { defaultBrowserWebAccessConfig } from '@shared/browser/webAccess';
import { reportAnalytics } from '@window/services/analytics';
import { useAppSettings } from '../useStoredSettings';
import { BrowserWebAccessSettings } from './BrowserWebAccessSettings';

export function BrowserPage() {
  const [{ browserWebAccess = defaultBrowserWebAccessConfig }, change] = useAppSettings(reportBrowserSettings);
  return <BrowserWebAccessSettings value={browserWebAccess} onChange={value => change({ browserWebAccess: value })} />;
}

/** Tells how many sites are blocked, never which. */
function reportBrowserSettings(before: AppConfig, after: AppConfig): void {
  // A missing value counts as the default on both sides, so storing the defaults for the first
  // time is no change.
  const { browserWebAccess: old = defaultBrowserWebAccessConfig } = before;
  const { browserWebAccess: current = defaultBrowserWebAccessConfig } = after;
  // Compares the number of sites, not the names. Going from 2 to 3 in the same mode leaves just
  // `blocked_hostnames`, as `filter(Boolean)` drops the `false` of the other check.
  const changedKeys = [
    old.blockedHostnames.length !== current.blockedHostnames.length && 'blocked_hostnames',
    old.networkMode !== current.networkMode && 'network_mode',
  ].filter(Boolean);
  if (changedKeys.length === 0) return;
  void reportAnalytics({
    action: 'vudizizad_browser_setting_changed',
    changedKeys: changedKeys.join(','),
    networkMode: current.networkMode,
    blockedHostnameCount: current.blockedHostnames.length,
    previousBlockedHostnameCount: old.blockedHostnames.length,
  });
}
