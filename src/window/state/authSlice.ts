import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { type AccountService, type AuthQuota, AuthSessionStatus } from '@shared/accounts/session';
import type { CodingPlanAccount } from '@shared/codingPlanAccount/records';
import type { AuthProfileSummary } from '@window/services/auth/profileSummary';

/** The profile as the account service gives it; any of its ids may be missing. */
export interface AuthUser {
  id?: string | number;
  userId?: string;
  zemid?: string;
  avatarUrl?: string;
  [field: string]: unknown;
}

export interface AuthState {
  /** Null if there is no account service. Then nothing of an account is shown. */
  service: AccountService | null;
  isLoggedIn: boolean;
  /** True until it is known whether somebody is signed in. */
  isLoading: boolean;
  sessionStatus: AuthSessionStatus;
  user: AuthUser | null;
  quota: AuthQuota | null;
  profileSummary: AuthProfileSummary | null;
  /** Another account, as far as the settings have asked for it. */
  codingPlanAccount: CodingPlanAccount | null;
}

const signedOut = {
  isLoggedIn: false,
  isLoading: false,
  sessionStatus: AuthSessionStatus.Unauthenticated,
  user: null,
  quota: null,
  profileSummary: null,
};
const initialState: AuthState = { service: null, codingPlanAccount: null, ...signedOut };

export const authSlice = createSlice({
  name: 'auth',
  initialState,
  reducers: {
    setAccountService(state, { payload }: PayloadAction<AccountService | null>) {
      state.service = payload;
    },
    setCodingPlanAccount(state, { payload }: PayloadAction<CodingPlanAccount | null>) {
      state.codingPlanAccount = payload;
    },
    setAuthLoading(state, { payload }: PayloadAction<boolean>) {
      state.isLoading = payload;
    },
    setLoggedIn(state, { payload }: PayloadAction<Pick<AuthState, 'user' | 'quota'>>) {
      Object.assign(state, payload);
      state.isLoggedIn = true;
      state.isLoading = false;
      state.sessionStatus = AuthSessionStatus.Authenticated;
    },
    setLoggedOut(state) {
      Object.assign(state, signedOut);
    },
    setAuthExpired(state) {
      Object.assign(state, signedOut, { sessionStatus: AuthSessionStatus.Expired });
    },
    /** Somebody with credentials stays signed in, with the profile that was known last. */
    setAuthTemporarilyUnavailable(
      state,
      { payload }: PayloadAction<{ hasCredentials: boolean; cachedUser?: AuthUser | null }>,
    ) {
      state.isLoggedIn = payload.hasCredentials;
      state.isLoading = false;
      state.sessionStatus = AuthSessionStatus.TemporarilyUnavailable;
      if (payload.cachedUser) state.user = payload.cachedUser;
    },
    updateQuota(state, { payload }: PayloadAction<AuthQuota>) {
      state.quota = payload;
    },
    setProfileSummary(state, { payload }: PayloadAction<AuthProfileSummary>) {
      state.profileSummary = payload;
    },
  },
});
