import { failure } from '@main/ground/failure';
import type { EventMember, SentOf } from '@shared/bridge/define';
import type { Page, Shell } from '@shell/types';
import type { MainBridge, PayloadArgument, RequestHandler } from './types';
import { publishWebConsoleEvent } from './webConsoleEvents';
import type { WebConsoleRpcRegistry } from './webConsoleRegistry';

export function createMainBridge(
  shell: Pick<Shell, 'handle'> & { windows: Pick<Shell['windows'], 'all'> },
  registry: Pick<WebConsoleRpcRegistry, 'capture'>,
): MainBridge {
  function registerHandler(channel: string, handler: RequestHandler) {
    registry.capture(channel, handler);
    return shell.handle(channel, handler);
  }

  function sendToWindows(channel: string, payload?: unknown) {
    for (const window of shell.windows.all()) {
      if (!window.destroyed) window.page.send(channel, payload);
    }
  }

  const bridge: MainBridge = {
    answerFrom: (member, handler) =>
      registerHandler(member.channel, ({ sender }, ...args) => handler(sender, ...(args as SentOf<typeof member>))),
    answer: (member, handler) => bridge.answerFrom(member, (_page, ...args) => handler(...args)),

    handleFrom: (member, otherwise, handler) =>
      registerHandler(member.channel, async ({ sender }, ...args) => {
        try {
          return { success: true, ...(await handler(sender, ...(args as SentOf<typeof member>))) };
        } catch (error) {
          return failure(error, otherwise);
        }
      }),
    handle: (member, otherwise, handler) => bridge.handleFrom(member, otherwise, (_page, ...args) => handler(...args)),

    publish({ channel, web }, ...[payload]) {
      sendToWindows(channel, payload);
      if (web) publishWebConsoleEvent(channel, payload);
    },
    registerHandler,
    sendToWindows,
  };
  return bridge;
}

/** Sends an event to one page alone. */
export function sendTo<Payload>(page: Page, { channel }: EventMember<Payload>, ...[payload]: PayloadArgument<Payload>) {
  page.send(channel, payload);
}
