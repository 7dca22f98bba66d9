/** What a page of the web console may do. */
export const WEB_CONSOLE_CAPABILITIES = {
  runtime: 'web',
  localOnly: true,
  authSharedWithDesktop: true,
  agents: true,
  cowork: true,
  workspaceUpload: true,
  desktopSettings: false,
  imManagement: false,
  scheduledTasks: false,
  skillsManagement: false,
  mcpManagement: false,
  appUpdates: false,
} as const;

export type WebConsoleCapabilities = { [Name in keyof typeof WEB_CONSOLE_CAPABILITIES]: boolean | string };

export const WebConsoleRpcErrorCode = {
  BadRequest: 'BAD_REQUEST',
  Internal: 'INTERNAL_ERROR',
  MethodNotFound: 'METHOD_NOT_FOUND',
  Unauthorized: 'UNAUTHORIZED',
} as const;

/** A call may have this size at most, with everything around its parameters. */
export const MAX_CALL_BYTES = 2 * 1024 * 1024;
export const MAX_UPLOAD_BYTES = 200 * 1024 * 1024;

export interface WebConsoleStatus {
  running: boolean;
  url?: string;
  /** How many pages are open. */
  clients: number;
}
