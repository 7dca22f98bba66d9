import type { ProviderConfig } from '@shared/app/appConfig';
import type { ProgramServices } from '@shared/app/bridge';
import type { IpcResult } from '@shared/bridge/result';
import { hasText } from '@shared/cowork/text';
import { ProviderAuthType } from '@shared/providers';

export type Region = 'cn' | 'global';

/** The user enters the code on the page. */
export interface DeviceCode {
  userCode: string;
  verificationUri: string;
}

export interface SignInRequest {
  services: ProgramServices;
  region: Region;
  /** Aborted when the user cancels. */
  signal: AbortSignal;
  showCode(code: DeviceCode): void;
  /** Takes the address of the page that the user is expected on. */
  showPage(address: string): void;
}

export interface AccountStatus {
  /** False if the user has to sign in again. */
  loggedIn: boolean;
  /** What the user is called there. */
  account?: string;
}

/** How to use a provider with an account instead of a key. */
export interface ProviderSignIn {
  /** Name of the account. */
  account: string;
  /** Whether the sign-in is offered first, or the field for a key. */
  isUsual: boolean;
  /** Whether the provider also takes a key. */
  takesKey: boolean;
  /** Whether the user has to choose between servers. */
  hasRegions?: boolean;
  /** What is stored at once. The rest waits for "Save". */
  storesAtOnce: { signIn: boolean; signOut: boolean };
  isOffered(services: ProgramServices): boolean;

  /** Resolves with the settings that the account brings. Throws the reason if the user is not signed in. */
  signIn(request: SignInRequest): Promise<Partial<ProviderConfig>>;
  /** Deletes what the main process knows of the account. */
  signOut(): Promise<void>;
  getStatus(provider: ProviderConfig): Promise<AccountStatus>;
  /** Returns the provider's settings without the account. */
  withoutAccount(provider: ProviderConfig): ProviderConfig;
}

export const withKeyOnly = (provider: ProviderConfig): ProviderConfig => ({
  ...provider,
  authType: ProviderAuthType.ApiKey,
  enabled: provider.enabled && hasText(provider.apiKey),
});

/** Returns the answer of a request that was successful. */
export function requireSuccess<Payload extends object>(answer: IpcResult<Payload>) {
  if (!answer.success) throw new Error(answer.error);
  return answer;
}
