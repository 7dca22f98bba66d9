/** Names of the tools that the runtime itself offers; those of MCP servers are `<server key>__<tool>`. */
export const RuntimeTool = {
  Read: 'read',
  Write: 'write',
  Edit: 'edit',
  Glob: 'glob',
  Grep: 'grep',
  Exec: 'exec',
  Process: 'process',
  WebFetch: 'web_fetch',
  Browser: 'browser',
  TodoWrite: 'TodoWrite',
  AskUserQuestion: 'AskUserQuestion',
  Goal: 'goal',
  MemorySearch: 'memory_search',
  Cron: 'cron',
  SessionsSpawn: 'sessions_spawn',
  SessionsYield: 'sessions_yield',
  SessionsResume: 'sessions_resume',
  SessionsRead: 'sessions_read',
  ImageGenerate: 'crubelai_image_generate',
  VideoGenerate: 'crubelai_video_generate',
  SkinManage: 'crubelai_skin_manage',
} as const;
export type RuntimeTool = (typeof RuntimeTool)[keyof typeof RuntimeTool];

/** The result of a question that got no answer begins with it. */
export const NO_ANSWER = 'No answer';

/** The result of `sessions_spawn` as JSON text. */
export type SpawnAnswer =
  { status: 'accepted'; childSessionKey: string; label: string } | { status: 'refused'; error: string };

export const MCP_TOOL_SEPARATOR = '__';

/** An update event carries this much of the output's end, at most this often. */
export const TOOL_UPDATE_MAX_CHARS = 10_000;
export const TOOL_UPDATE_INTERVAL_MS = 500;

/** The same call with the same result in a row: from here a note, then a refusal. */
export const DEFAULT_LOOP_DETECTION = { enabled: true, warnAt: 3, refuseAt: 6 } as const;

export const APPROVAL_TIMEOUT_MS = 10 * 60_000;
