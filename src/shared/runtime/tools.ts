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
  TodoWrite: 'TodoWrite',
  AskUserQuestion: 'AskUserQuestion',
  Goal: 'goal',
  ImageGenerate: 'crubelai_image_generate',
  VideoGenerate: 'crubelai_video_generate',
  SkinManage: 'crubelai_skin_manage',
} as const;
export type RuntimeTool = (typeof RuntimeTool)[keyof typeof RuntimeTool];

/** Names that tools to come will have; nothing else may take them. */
export const RESERVED_RUNTIME_TOOLS = [
  'message',
  'cron',
  'browser',
  'agents_list',
  'sessions_spawn',
  'sessions_read',
  'sessions_resume',
  'sessions_yield',
  'memory_search',
  'memory_get',
  'session_status',
] as const;

export const MCP_TOOL_SEPARATOR = '__';
export const TOOL_NAME_PATTERN = /^[A-Za-z0-9_-]{1,64}$/;

/** An update event carries this much of the output's end, at most this often. */
export const TOOL_UPDATE_MAX_CHARS = 10_000;
export const TOOL_UPDATE_INTERVAL_MS = 500;

/** The same call with the same result in a row: from here a note, then a refusal. */
export const DEFAULT_LOOP_DETECTION = { enabled: true, warnAt: 3, refuseAt: 6 } as const;

export const APPROVAL_TIMEOUT_MS = 10 * 60_000;
