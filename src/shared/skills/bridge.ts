import { event, request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';

const SkillIpcChannel = {
  FetchMarketplace: 'skills:fetchMarketplace',
  FetchClawHub: 'skills:fetchClawHub',
} as const;

type Answer = IpcResult<Record<string, unknown>>;
type Config = Record<string, unknown>;

export const skills = {
  list: request<[], Answer>('skills:list', { web: true }),
  setEnabled: request<[options: { id: string; enabled: boolean }], Answer>('skills:setEnabled'),
  delete: request<[id: string], Answer>('skills:delete'),
  download: request<[source: string], Answer>('skills:download'),
  upgrade: request<[skillId: string, downloadUrl: string], Answer>('skills:upgrade'),
  confirmInstall: request<[pendingId: string, action: string], Answer>('skills:confirmInstall'),
  getRoot: request<[], Answer>('skills:getRoot'),
  autoRoutingPrompt: request<[], Answer>('skills:autoRoutingPrompt', { web: true }),
  getConfig: request<[skillId: string], Answer>('skills:getConfig'),
  setConfig: request<[skillId: string, config: Config], Answer>('skills:setConfig'),
  getEmailAccountsConfig: request<[skillId: string], Answer>('skills:getEmailAccountsConfig'),
  setEmailAccountsConfig: request<[skillId: string, config: Config], Answer>('skills:setEmailAccountsConfig'),
  testEmailConnectivity: request<[skillId: string, config: Config], Answer>('skills:testEmailConnectivity'),
  testEmailAccountConnectivity: request<[skillId: string, account: Config], Answer>(
    'skills:testEmailAccountConnectivity',
  ),
  syncFromOpenClaw: request<[], Answer>('skills:syncFromOpenClaw'),
  refreshPluginSkillIds: request<[], Answer>('skills:refreshPluginSkillIds'),
  fetchMarketplace: request<[], Answer>(SkillIpcChannel.FetchMarketplace),
  fetchClawHub: request<[query: Record<string, unknown>], Answer>(SkillIpcChannel.FetchClawHub),
  onChanged: event('skills:changed'),
};
