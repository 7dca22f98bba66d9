import type { CoworkStore } from '@main/cowork';
import { AgentId } from '@shared/agents/constants';
import { parseCronSessionKey } from '@shared/cowork/sessionKeys';
import { PlatformRegistry } from '@shared/im';
import { DeliveryMode } from '@shared/scheduledTasks/enums';
import type { ScheduledTaskDelivery } from '@shared/scheduledTasks/records';
import { t } from '../texts';

const SHORT_ID_CHARS = 8;

export interface JobSessionAccess {
  store: Pick<CoworkStore, 'createSession' | 'updateSession' | 'getSessionIdByClaudeSessionId'>;
  getDefaultCwd(agentId: string): string;
  /** Returns null for a job that is not known yet. */
  resolveJobDelivery(jobId: string): Pick<ScheduledTaskDelivery, 'mode' | 'channel'> | null;
  notifySessionsChanged(sessionId: string): void;
}

/**
 * Returns the session that shows all runs of a scheduled job, and creates it if necessary. A job that announces its
 * results elsewhere has none.
 */
export function resolveOrCreateCronSession(access: JobSessionAccess, key: string, jobName?: string): string | null {
  const job = parseCronSessionKey(key);
  if (!job) return null;
  const { agentId = AgentId.Main, jobId, cacheKey } = job;
  const { mode, channel = '' } = access.resolveJobDelivery(jobId) ?? {};
  if (mode === DeliveryMode.Announce && PlatformRegistry.isIMChannel(channel)) return null;

  const { store } = access;
  const known = store.getSessionIdByClaudeSessionId(cacheKey);
  if (known) return known;
  const title = `[${t('cronSessionPrefix')}] ${jobName?.trim() || jobId.slice(0, SHORT_ID_CHARS)}`;
  const { id } = store.createSession(title, access.getDefaultCwd(agentId), '', 'local', [], agentId);
  // The session is found by this key, also after a restart.
  store.updateSession(id, { claudeSessionId: cacheKey });
  access.notifySessionsChanged(id);
  return id;
}
