/*
 * Names the channels, the error codes and the credential entry of the coding plan account. A
 * failed `CodingPlanAccountResult` carries one of the codes, and their type is derived from the
 * object, so a code added there is accepted everywhere the type is used.
 */
import type { ValueOf } from '../valueOf';

export const CodingPlanAccountIpc = {
  Configure: 'coding-plan-account:configure',
  GetAccount: 'coding-plan-account:getAccount',
  GetOverview: 'coding-plan-account:getOverview',
  Login: 'coding-plan-account:login',
  Logout: 'coding-plan-account:logout',
} as const;

export const CodingPlanAccountErrorCode = {
  InvalidCredentials: 'invalid_credentials',
  InvalidRequest: 'invalid_request',
  Network: 'network_error',
  NotAuthenticated: 'not_authenticated',
  PlanKeyRejected: 'plan_key_rejected',
  SecureStorageUnavailable: 'secure_storage_unavailable',
  Server: 'server_error',
} as const;
export type CodingPlanAccountErrorCode = ValueOf<typeof CodingPlanAccountErrorCode>;

/** The entry of the secure credential store that holds the chosen plan key. */
export const CODING_PLAN_CREDENTIAL_REF = 'coding-plan-account-key';
