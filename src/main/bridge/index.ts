import type { Shell } from '@shell/types';
import type { MainBridge } from './types';
import type { WebConsoleRpcRegistry } from './webConsoleRegistry';

export {
  IPC_STRING_MAX_CHARS,
  IPC_UPDATE_CONTENT_MAX_CHARS,
  sanitizeCoworkMessageForIpc,
  sanitizeIpcPayload,
  sanitizePermissionRequestForIpc,
  truncateIpcString,
} from './boundedPayload';
export type { MainBridge, RequestHandler } from './types';
export { publishWebConsoleEvent, setWebConsoleEventPublisher } from './webConsoleEvents';

export function createMainBridge(shell: Shell, registry: WebConsoleRpcRegistry): MainBridge {
  return {
    registerHandler(channel, handler) {
      registry.capture(channel, handler);
      return shell.handle(channel, handler);
    },
    sendToWindows(channel, payload) {
      for (const window of shell.windows.all()) {
        if (!window.destroyed) window.page.send(channel, payload);
      }
    },
  };
}
