import { AgentId } from '@shared/agents/constants';
import { type AnalyticsEvent, reportAnalytics } from '@window/services/analytics';
import type { AgentSidebarTaskNode } from './tree/state/taskNode';

export interface SidebarActionFields extends Omit<AnalyticsEvent, 'action'> {
  source?: 'home_sidebar' | 'home_agent_sidebar';
}

export type ReportSidebarAction = (actionType: string, fields?: SidebarActionFields) => void;

export const reportSidebarAction: ReportSidebarAction = (actionType, fields) => {
  console.debug('[Sidebar] reporting sidebar action analytics');
  reportAnalytics({
    source: 'home_sidebar',
    activeView: 'cowork',
    ...fields,
    action: 'vudizizad_sidebar_action',
    actionType,
  });
};

export const getAgentType = (agentId: string) => (agentId === AgentId.Main ? 'main' : 'custom');
export const resultOf = (succeeded: boolean) => (succeeded ? 'success' : 'failed');

export const getTaskActionParams = ({ agentId, isSelected, pinned, status }: AgentSidebarTaskNode) => ({
  agentType: getAgentType(agentId),
  isCurrentSession: isSelected,
  isPinned: pinned,
  taskStatus: status,
});
