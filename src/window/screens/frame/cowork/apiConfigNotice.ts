import { AuthSessionStatus } from '@shared/accounts/session';
import type { AuthState } from '@window/state/authSlice';

export interface ApiConfigNotice {
  noticeI18nKey: 'coworkModelSettingsRequired';
  /** The main process's error, unless it only says that no model is set up. */
  noticeExtra?: string;
}

const isExpected = (error: string) =>
  error.startsWith('No enabled provider found for model:') ||
  error === 'No available model configured in enabled providers.';

export function buildApiConfigNotice(error?: string): ApiConfigNotice {
  const notice = { noticeI18nKey: 'coworkModelSettingsRequired' } as const;
  return error && !isExpected(error.trim()) ? { ...notice, noticeExtra: error } : notice;
}

/** What the account has to do with the missing model: it could bring some, or its own are away. */
export function getAccountNotice({
  service,
  isLoggedIn,
  isLoading,
  sessionStatus,
}: Pick<AuthState, 'service' | 'isLoggedIn' | 'isLoading' | 'sessionStatus'>) {
  if (!service) return undefined;
  // Only the account of somebody who is signed in takes time to load.
  if (isLoading) return 'modelsReturnWithAccount';
  if (!isLoggedIn) return 'modelsComeWithAccount';
  return sessionStatus === AuthSessionStatus.TemporarilyUnavailable ? 'modelsReturnWithAccount' : undefined;
}
