/** Below the runtime's directory: exports `GatewayClient`. */
export const RUNTIME_CLIENT_MODULE = 'dist/plugin-sdk/gateway-runtime.js';

/** Below `OPENCLAW_HOME`. */
export const EXEC_APPROVALS_FILE = '.openclaw/exec-approvals.json';
/** Below the state directory: credentials of models by sign-in. */
export const AUTH_STORE_FILE = 'auth-profiles.json';
export const AUTH_STORE_VERSION = 1;
export const AUTH_STORE_LOCK_TIMEOUT_MS = 10_000;
export const AUTH_STORE_LOCK_STALE_MS = 30_000;

export const MAIN_AGENT_ID = 'main';

/** Below the state directory. */
export function agentSessionsDir(agentId: string): string {
  return `agents/${agentId}/sessions`;
}
export const SESSIONS_FILE = 'sessions.json';

/** Below the state directory: `jobs.json`, and in `runs` a log for each job. */
export const CRON_JOBS_DIR = 'cron/jobs';
/** Below the state directory: the logs of earlier versions, which the runtime imports before it starts. */
export const OLD_CRON_RUNS_DIR = 'cron/runs';

/** In the state directory. Memory is off for all agents while this file exists. */
export const MEMORY_OFF_FILE = 'memory/off';

/** Below the state directory. */
export function memoryIndexFile(agentId: string): string {
  return `memory/${agentId}.sqlite`;
}

/** In the database's table `meta`: how its index was made. */
export const MEMORY_INDEX_META_KEY = 'memory_index_meta_v1';

export interface MemoryIndexMeta {
  /** "fts-only" without embeddings. */
  model: string;
  provider: string;
  ftsTokenizer: string;
}

/** Of a longer one the middle is left out. */
export const MAX_PROMPT_FILE_CHARS = 40_000;

/** The files of a workspace that go into the system prompt, in this order. */
export const WORKSPACE_PROMPT_FILES = [
  'AGENTS.md',
  'SOUL.md',
  'IDENTITY.md',
  'USER.md',
  'TOOLS.md',
  'BOOTSTRAP.md',
  'MEMORY.md',
] as const;

export interface ExecApprovalPolicy {
  security?: string;
  ask?: string;
}

export interface ExecApprovalsFile {
  version: 1;
  agents?: Record<string, ExecApprovalPolicy>;
}
