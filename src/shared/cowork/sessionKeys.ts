import { AgentId } from '../agents/constants';

/**
 * The runtime identifies a session by a key of segments joined by colons. This file has the keys of sessions that this
 * program or the runtime itself starts. The keys of IM conversations are in `channelKeys.ts`.
 */
export const DEFAULT_MANAGED_AGENT_ID = AgentId.Main;

/** Earlier versions used it for managed sessions. */
export const CRUBELAI_SESSION_PREFIX = 'crubelai:';

export interface ManagedSessionKey {
  /** Absent in keys from earlier versions. */
  agentId?: string;
  sessionId: string;
}

export function buildManagedSessionKey(sessionId: string, agentId: string = DEFAULT_MANAGED_AGENT_ID): string {
  return `agent:${agentId.trim() || DEFAULT_MANAGED_AGENT_ID}:crubelai:${sessionId.trim()}`;
}

export function parseManagedSessionKey(key?: string | null): ManagedSessionKey | undefined {
  const text = (key ?? '').trim();
  if (text.startsWith(CRUBELAI_SESSION_PREFIX)) {
    const sessionId = text.slice(CRUBELAI_SESSION_PREFIX.length).trim();
    return sessionId ? { sessionId } : undefined;
  }
  const [scheme, agent = '', kind, ...rest] = text.split(':');
  if (scheme !== 'agent' || kind !== 'crubelai') return undefined;
  const agentId = agent.trim();
  const sessionId = rest.join(':').trim();
  return agentId && sessionId ? { agentId, sessionId } : undefined;
}

export const isManagedSessionKey = (key?: string | null) => parseManagedSessionKey(key) !== undefined;

export function extractAgentIdFromKey(key: string): string | undefined {
  return /^agent:([^:]+):/.exec(key)?.[1];
}

/** An agent's own main session. */
export const MAIN_AGENT_SESSION_RE = /^agent:[^:]+:main$/;

export interface CronSessionKey {
  agentId?: string;
  jobId: string;
  /** The key without the part that names the run. */
  cacheKey: string;
}

export function parseCronSessionKey(key: string): CronSessionKey | undefined {
  const legacy = /^cron:([^:\s]+)$/i.exec(key);
  if (legacy) return { jobId: legacy[1]!, cacheKey: `cron:${legacy[1]}` };
  const [, agentId, jobId] = /^agent:([^:]+):cron:([^:\s]+)(?::run:[\s\S]+)?$/i.exec(key) ?? [];
  return agentId && jobId ? { agentId, jobId, cacheKey: `agent:${agentId}:cron:${jobId}` } : undefined;
}

export const isCronSessionKey = (key?: string | null) => parseCronSessionKey(key ?? '') !== undefined;

export const buildHeartbeatSessionKey = (agentId: string) => `agent:${agentId}:main:heartbeat`;

export const isHeartbeatSessionKey = (key: string) => /^agent:[^:]+:main:heartbeat$/.test(key);

export const buildSubagentSessionKey = (agentId: string, id: string) => `agent:${agentId}:subagent:${id}`;

export const isSubagentSessionKey = (key: string) => key.includes(':subagent:');

export function parseAgentIdFromSubagentSessionKey(key: string): string | undefined {
  return /^agent:([^:]+):subagent:/.exec(key)?.[1]?.trim() || undefined;
}
