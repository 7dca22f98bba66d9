import { authSlice } from '@window/state/authSlice';
import { store } from '@window/state/store';

/** The user's account. There is no service to sign in to yet, so everybody is signed out. */
export const authService = {
  async init(): Promise<void> {
    store.dispatch(authSlice.actions.setLoggedOut());
  },
};
