import { store } from '@window/state/store';
import { configService } from '../config';
import { hasAgreedToPrivacy } from '../privacy';
import type { LogReporterAction } from './actions';
import { getInstallationIdForAnalytics, getWindowAppVersion, getWindowKeyfromAttribution } from './installation';
import { writeReporterLog } from './log';

/** A user action with flat fields. It must never contain the user's texts or secrets. */
export interface AnalyticsEvent {
  action: LogReporterAction;
  [field: string]: string | number | boolean | undefined;
}

/**
 * Tells the account service of a user action. Callers need not wait and never see a failure. Nothing is sent without an
 * account service, before the user has agreed to the privacy notice, or if they have switched it off.
 */
export async function reportAnalytics(event: AnalyticsEvent): Promise<boolean> {
  const { action } = event;
  const { service } = store.getState().auth;
  if (!service) return false;
  if (configService.getConfig().usageAnalyticsEnabled === false) {
    writeReporterLog('debug', `skipped event ${action} because usage analytics is disabled`);
    return false;
  }
  try {
    if (!(await hasAgreedToPrivacy())) return false;
    const installation = await describeInstallation();
    writeReporterLog('debug', `sending event ${action}`);
    const url = buildLogUrl(`${service.api}/api/analytics/events`, { ...event, ...installation });
    const { ok, status } = await window.desktopBridge.api.fetch({ url, method: 'GET', headers: {} });
    if (ok) writeReporterLog('debug', `sent event ${action} successfully`);
    else writeReporterLog('warn', `event ${action} failed with status ${status}`);
    return ok;
  } catch (error) {
    writeReporterLog('warn', `event ${action} failed`, error);
    return false;
  }
}

async function describeInstallation() {
  const [version, uuid, keyfrom] = await Promise.all([
    getWindowAppVersion(),
    getInstallationIdForAnalytics(),
    getWindowKeyfromAttribution(),
  ]);
  const { platform, arch } = window.desktopBridge;
  const userId = store.getState().auth.user?.zemid ?? '';
  return {
    product: 'vorlo-code',
    category: 'actions',
    app_version: version,
    os_platform: platform,
    os_arch: arch,
    language: configService.getConfig().language,
    uuid,
    ...keyfrom,
    is_logged_in: userId.trim() !== '',
    log_Usid: userId,
    uts: Date.now(),
  };
}

function buildLogUrl(endpoint: string, fields: Record<string, unknown>): string {
  const url = new URL(endpoint);
  for (const [name, value] of Object.entries(fields)) {
    if (value !== undefined && value !== null) url.searchParams.set(name, String(value));
  }
  return url.href;
}
