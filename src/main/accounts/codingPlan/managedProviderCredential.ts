import { CODING_PLAN_CREDENTIAL_REF } from '@shared/codingPlanAccount/constants';
import { ProviderName, ProviderRegistry } from '@shared/providers';

export interface ManagedCredentialOptions {
  url: string;
  headers: Record<string, string>;
  /** The entry of the credential store that the window wants to use. */
  credentialRef?: string;
  /** Whether the settings use it. */
  credentialIsActive: boolean;
  readCredential(reference: string): string | null;
}

const KEY_HEADERS = ['authorization', 'x-api-key', 'x-goog-api-key'];

/**
 * Adds the coding plan's key to a request of the window. Throws if the request goes anywhere but to the plan's own
 * models.
 */
export function injectManagedProviderCredential({
  url,
  headers,
  credentialRef,
  credentialIsActive,
  readCredential,
}: ManagedCredentialOptions): Record<string, string> {
  if (!credentialRef) return headers;
  if (credentialRef !== CODING_PLAN_CREDENTIAL_REF) throw new Error('Unknown managed provider credential.');
  if (!credentialIsActive) throw new Error('Coding Plan credential is not active.');
  requireAllowedTarget(new URL(url));
  const key = readCredential(credentialRef)?.trim();
  if (!key) throw new Error('Coding Plan credential is unavailable.');
  const kept = Object.entries(headers).filter(([name]) => !KEY_HEADERS.includes(name.toLowerCase()));
  return { ...Object.fromEntries(kept), Authorization: `Bearer ${key}` };
}

function requireAllowedTarget({ protocol, username, password, origin, pathname }: URL): void {
  const address = ProviderRegistry.get(ProviderName.KelvraCoding)?.defaultBaseUrl;
  if (!address) throw new Error('Coding Plan API endpoint is unavailable.');
  const allowed = new URL(address);
  if (protocol !== 'https:' || username || password || origin !== allowed.origin) {
    throw new Error('Managed provider credential target is not allowed.');
  }
  const path = allowed.pathname.replace(/\/+$/, '');
  if (pathname !== path && !pathname.startsWith(`${path}/`)) {
    throw new Error('Managed provider credential path is not allowed.');
  }
}
