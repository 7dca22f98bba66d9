import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { AuthSessionStatus } from '@shared/accounts/session';

/** The profile as the account service gives it; any of its ids may be missing. */
export interface AuthUser {
  id?: string | number;
  userId?: string;
  zemid?: string;
  avatarUrl?: string;
  [field: string]: unknown;
}

export interface AuthState {
  isLoggedIn: boolean;
  isLoading: boolean;
  sessionStatus: AuthSessionStatus;
  /** Whether stored credentials wait for a service that cannot be reached. */
  hasCredentials: boolean;
  user: AuthUser | null;
  quota: Record<string, any> | null;
  profileSummary: Record<string, any> | null;
}

const signedOut: AuthState = {
  isLoggedIn: false,
  isLoading: false,
  sessionStatus: 'unauthenticated',
  hasCredentials: false,
  user: null,
  quota: null,
  profileSummary: null,
};

export const authSlice = createSlice({
  name: 'auth',
  initialState: signedOut,
  reducers: {
    setAuthLoading(state, { payload }: PayloadAction<boolean>) {
      state.isLoading = payload;
    },
    setLoggedIn(state, { payload }: PayloadAction<Pick<AuthState, 'user' | 'quota'>>): AuthState {
      return {
        ...state,
        ...payload,
        isLoggedIn: true,
        isLoading: false,
        sessionStatus: 'authenticated',
        hasCredentials: true,
      };
    },
    setLoggedOut: (): AuthState => signedOut,
    setAuthExpired: (): AuthState => ({ ...signedOut, sessionStatus: 'expired' }),
    setAuthTemporarilyUnavailable(
      state,
      { payload }: PayloadAction<{ hasCredentials: boolean; cachedUser?: AuthUser | null }>,
    ) {
      state.isLoading = false;
      state.sessionStatus = 'temporarily_unavailable';
      state.hasCredentials = payload.hasCredentials;
      if (payload.cachedUser) state.user = payload.cachedUser;
    },
    updateQuota(state, { payload }: PayloadAction<AuthState['quota']>) {
      state.quota = payload;
    },
    setProfileSummary(state, { payload }: PayloadAction<AuthState['profileSummary']>) {
      state.profileSummary = payload;
    },
  },
});
