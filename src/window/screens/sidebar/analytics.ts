/*
 * Builds the sidebar's analytics events and hands them to reportAnalytics. Both reporting
 * functions log a debug line and then go through send, which adds a source and the main view that
 * the store holds at that moment. The small helpers turn an agent id, a success flag or a task
 * node into event fields.
 */
import { AgentId } from '@shared/agents/constants';
import { type AnalyticsEvent, reportAnalytics } from '@window/services/analytics';
import { log } from '@window/services/log';
import { store } from '@window/state/store';
import type { AgentSidebarTaskNode } from './tree/state/taskNode';

export interface SidebarActionFields extends Omit<AnalyticsEvent, 'action'> {
  source?: 'home_sidebar' | 'home_agent_sidebar';
}

export type ReportSidebarAction = (actionType: string, fields?: SidebarActionFields) => void;

export const reportSidebarAction: ReportSidebarAction = (actionType, fields) => {
  log('debug', 'Sidebar', 'reporting sidebar action analytics');
  send(actionType, fields);
};

export function reportTaskSelected(task: AgentSidebarTaskNode): void {
  log('debug', 'Sidebar', 'reporting agent sidebar task selection analytics');
  send('select_task', { ...getTaskActionParams(task), source: 'home_agent_sidebar' });
}

/**
 * The order of the spread matters: fields may replace source and activeView, while action and
 * actionType come last and win. A selected task therefore reports home_agent_sidebar instead of
 * home_sidebar.
 */
const send: ReportSidebarAction = (actionType, fields) =>
  reportAnalytics({
    source: 'home_sidebar',
    activeView: store.getState().frame.mainView,
    ...fields,
    action: 'vudizizad_sidebar_action',
    actionType,
  });

export const getAgentType = (agentId: string) => (agentId === AgentId.Main ? 'main' : 'custom');
export const resultOf = (succeeded: boolean) => (succeeded ? 'success' : 'failed');

export const getTaskActionParams = ({ agentId, isSelected, pinned, status }: AgentSidebarTaskNode) => ({
  agentType: getAgentType(agentId),
  isCurrentSession: isSelected,
  isPinned: pinned,
  taskStatus: status,
});
