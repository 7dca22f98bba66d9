/*
 * Sends what users do in the task search to analytics, under one action name and one source.
 */
import { reportAnalytics } from '@window/services/analytics';
import { log } from '@window/services/log';

const TASK_SEARCH_ANALYTICS_SOURCE = 'task_search';

interface TaskSearchFields {
  hasQuery?: boolean;
  resultCount?: number;
  isCurrentSession?: boolean;
  sessionStatus?: string;
  agentType?: string;
}

export function reportTaskSearchAction(actionType: string, fields: TaskSearchFields = {}): void {
  log('debug', 'CoworkSearch', 'reporting task search analytics');
  // The fields are spread first, so none of them can replace the action, source or type set below.
  reportAnalytics({
    ...fields,
    action: 'vudizizad_task_search_action',
    source: TASK_SEARCH_ANALYTICS_SOURCE,
    actionType,
  });
}
