import {
  CRUBELAI_CLIENT_CAPABILITIES_HEADER,
  CRUBELAI_CLIENT_VERSION_HEADER,
  KIMI_K3_AGENTIC_CAPABILITY,
} from '@shared/providers/runtimeProfiles';

/** Tells the account service which models this version can use. */
export const buildServerModelCapabilityHeaders = (clientVersion: string): Record<string, string> => ({
  Accept: 'application/json',
  [CRUBELAI_CLIENT_CAPABILITIES_HEADER]: KIMI_K3_AGENTIC_CAPABILITY,
  [CRUBELAI_CLIENT_VERSION_HEADER]: clientVersion,
});
