import { hasText } from '@shared/cowork/text';
import type { AuthState } from '@window/state/authSlice';

/** The identity under which dismissed cards are remembered. */
export function getUserKey({ user, profileSummary }: Pick<AuthState, 'user' | 'profileSummary'>): string {
  const id = user?.id === undefined ? '' : String(user.id);
  return [profileSummary?.id, id, user?.userId, user?.zemid].find(hasText) ?? '';
}
