import { localStore, readItem } from './localStore';

const PRIVACY_AGREED_KEY = 'privacy_agreed';

/** Whether the user has accepted the privacy notice. Only an exact true counts. */
export const hasAgreedToPrivacy = async (): Promise<boolean> => (await readItem(PRIVACY_AGREED_KEY)) === true;

export const agreeToPrivacy = (): Promise<void> => localStore.setItem(PRIVACY_AGREED_KEY, true);
