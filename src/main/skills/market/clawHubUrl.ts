import { CLAWHUB_URL } from '@shared/serviceAddresses';

/** Returns the address of the registry, without a slash at its end. */
export const getClawHubUrl = () => (process.env.OPENCLAW_CLAWHUB_URL?.trim() || CLAWHUB_URL).replace(/\/+$/, '');
