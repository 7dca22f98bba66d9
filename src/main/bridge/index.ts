export {
  IPC_MESSAGE_CONTENT_MAX_CHARS,
  IPC_STRING_MAX_CHARS,
  sanitizeCoworkMessageForIpc,
  sanitizeIpcPayload,
  sanitizePermissionRequestForIpc,
  truncateIpcString,
} from './boundedPayload';
export { createMainBridge, sendTo } from './mainBridge';
export type { MainBridge } from './types';
export { startWebConsole } from './webConsole/start';
