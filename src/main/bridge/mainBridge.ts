import { failure } from '@main/ground/failure';
import type { EventMember } from '@shared/bridge/define';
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

  return {
    handle: ({ channel }, otherwise, handler) =>
      registerHandler(channel, (_event, ...args) => toResult(otherwise, () => handler(...args))),
    handleFrom: ({ channel }, otherwise, handler) =>
      registerHandler(channel, ({ sender }, ...args) => toResult(otherwise, () => handler(sender, ...args))),
    answer: ({ channel }, handler) => registerHandler(channel, (_event, ...args) => handler(...args)),
    answerFrom: ({ channel }, handler) => registerHandler(channel, ({ sender }, ...args) => handler(sender, ...args)),
    publish({ channel, web }, ...[payload]) {
      sendToWindows(channel, payload);
      if (web) publishWebConsoleEvent(channel, payload);
    },
    registerHandler,
    sendToWindows,
  };
}

async function toResult(otherwise: string, work: () => unknown) {
  try {
    return { success: true, ...((await work()) as object | undefined) };
  } catch (error) {
    return failure(error, otherwise);
  }
}

/** Sends an event to one page alone. */
export function sendTo<Payload>(page: Page, { channel }: EventMember<Payload>, ...[payload]: PayloadArgument<Payload>) {
  page.send(channel, payload);
}
