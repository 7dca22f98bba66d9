/*
 * Builds the object through which callers manage skills: list and switch them, install, configure,
 * test mail accounts and browse the catalogues. Requests pair a channel with argument and answer
 * types, while `onChanged` is an event without a request. An installation can take two steps: if
 * `download` or `upgrade` answers with a `pendingInstallId`, the caller has to send it with the
 * user's choice to `confirmInstall`.
 */
import { event, request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';
import type { EmailConnectivityTest, EmailSkillAccount, EmailSkillAccountsConfig } from './email';
import type { ClawHubMarketplacePage, ClawHubMarketplaceQuery } from './marketplace';
import type { DetectedRuntimeSkill, SkillDownloadResult, SkillInstallAction, SkillRecord } from './records';

/**
 * Holds the same two names as `channels.ts`, so both places have to change together.
 */
const SkillIpcChannel = {
  FetchMarketplace: 'skills:fetchMarketplace',
  FetchClawHub: 'skills:fetchClawHub',
} as const;

/**
 * Switching and deleting answer with the same type as `list`, so a caller can show the new state
 * without asking again.
 */
type ListAnswer = IpcResult<{ skills: SkillRecord[] }>;
/**
 * `success` tells whether the test could be run, and `verdict` inside the result whether the
 * connections worked.
 */
type ConnectivityAnswer = IpcResult<{ result: EmailConnectivityTest }>;
/** The variables in a skill's `.env` file. */
type Config = Record<string, string>;

/**
 * `detectFromOpenClaw` and `syncFromOpenClaw` don't answer with an `IpcResult`. Their list is
 * present even beside an `error`, so an empty list alone doesn't mean that all went well.
 */
export const skills = {
  list: request<[], ListAnswer>('skills:list', { web: true }),
  setEnabled: request<[options: { id: string; enabled: boolean }], ListAnswer>('skills:setEnabled'),
  delete: request<[id: string], ListAnswer>('skills:delete'),
  /** Installs from a path, an address or the name of a package. */
  download: request<[source: string], SkillDownloadResult>('skills:download'),
  upgrade: request<[skillId: string, downloadUrl: string], SkillDownloadResult>('skills:upgrade'),
  confirmInstall: request<[pendingId: string, action: SkillInstallAction], SkillDownloadResult>(
    'skills:confirmInstall',
  ),
  getRoot: request<[], IpcResult<{ path: string }>>('skills:getRoot'),
  /** The prompt is missing if no skill is enabled. */
  autoRoutingPrompt: request<[], IpcResult<{ prompt?: string }>>('skills:autoRoutingPrompt', { web: true }),
  getConfig: request<[skillId: string], IpcResult<{ config: Config }>>('skills:getConfig'),
  setConfig: request<[skillId: string, config: Config]>('skills:setConfig'),
  getEmailAccountsConfig: request<[skillId: string], IpcResult<{ config: EmailSkillAccountsConfig }>>(
    'skills:getEmailAccountsConfig',
  ),
  /** Missing fields are filled in. */
  setEmailAccountsConfig: request<
    [skillId: string, config: { defaultAccountId?: string; accounts: Partial<EmailSkillAccount>[] }]
  >('skills:setEmailAccountsConfig'),
  testEmailConnectivity: request<[skillId: string, config: Config], ConnectivityAnswer>('skills:testEmailConnectivity'),
  testEmailAccountConnectivity: request<[skillId: string, account: Partial<EmailSkillAccount>], ConnectivityAnswer>(
    'skills:testEmailAccountConnectivity',
  ),
  detectFromOpenClaw: request<[], { skills: DetectedRuntimeSkill[]; error?: string }>('skills:detectFromOpenClaw'),
  syncFromOpenClaw: request<[], { synced: string[]; error?: string }>('skills:syncFromOpenClaw'),
  refreshPluginSkillIds: request<[], IpcResult<{ pluginSkillIds: string[] }>>('skills:refreshPluginSkillIds'),
  /** Returns the maker's catalogue as it was received. */
  fetchMarketplace: request<[], IpcResult<{ data: string }>>(SkillIpcChannel.FetchMarketplace),
  fetchClawHub: request<[query?: ClawHubMarketplaceQuery], IpcResult<{ page: ClawHubMarketplacePage }>>(
    SkillIpcChannel.FetchClawHub,
  ),
  onChanged: event('skills:changed'),
};
