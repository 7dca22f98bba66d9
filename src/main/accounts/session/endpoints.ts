import type { AccountService } from '@shared/accounts/session';
import { VORLO_CODE_SITE_URL } from '@shared/serviceAddresses';
import { parseUrl } from '@shared/url';

/** Returns the address from the environment, else the maker's. It never ends with a slash. */
const address = (variable: string, otherwise: string) => () =>
  process.env[variable]?.trim().replace(/\/+$/, '') || otherwise;

const API_BASE_URL = `${VORLO_CODE_SITE_URL}/api`;
const getPortalBaseUrl = address('VUDIZIZAD_PORTAL_URL', VORLO_CODE_SITE_URL);

export const getServerApiBaseUrl = address('VUDIZIZAD_SERVER_API_URL', VORLO_CODE_SITE_URL);
export const getSkillStoreUrl = address('VUDIZIZAD_SKILL_STORE_URL', `${API_BASE_URL}/desktop/skill-store`);
export const getKitStoreUrl = address('VUDIZIZAD_KIT_STORE_URL', `${API_BASE_URL}/desktop/kit-store`);
export const getUpdateCheckUrl = address('VUDIZIZAD_UPDATE_CHECK_URL', `${API_BASE_URL}/desktop/update`);
export const getManualUpdateCheckUrl = address(
  'VUDIZIZAD_MANUAL_UPDATE_CHECK_URL',
  `${API_BASE_URL}/desktop/update-manual`,
);
export const getFallbackDownloadUrl = address('VUDIZIZAD_DOWNLOAD_URL', `${VORLO_CODE_SITE_URL}/download`);
export const getPortalTasksUrl = () => `${getPortalBaseUrl()}/profile/detail?tab=tasks`;
export const getHtmlSharePublicBaseUrl = () => `${getServerApiBaseUrl()}/s`;

/** Where the user's account lives, or null: until a release names the maker's site, only the environment can. */
export function getAccountService(): AccountService | null {
  const api = getServerApiBaseUrl();
  if (parseUrl(api)?.hostname.endsWith('.invalid') !== false) return null;
  return { api, portal: address('VUDIZIZAD_PORTAL_URL', api)() };
}
