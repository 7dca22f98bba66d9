import { PRIVACY_AGREED_KEY } from '@shared/app/appConfig';
import { readItem } from './localStore';

/** Whether the user has accepted the privacy notice. Only an exact true counts. */
export const hasAgreedToPrivacy = async (): Promise<boolean> => (await readItem(PRIVACY_AGREED_KEY)) === true;

/** A browser's page may say so too, although it can store nothing else. */
export const agreeToPrivacy = (): Promise<void> => window.desktopBridge.store.agreeToPrivacy();
