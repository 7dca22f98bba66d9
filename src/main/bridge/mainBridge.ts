/*
 * Registers each request handler twice, with the shell for windows and with the registry for the
 * web console, so both kinds of caller run the same wrapped function. Events go the other way, to
 * the open windows and, for members marked `web`, to the publisher set from outside. Until that
 * publisher is set, browsers miss such events without an error.
 */
import { failure } from '@main/ground/failure';
import type { EventMember } from '@shared/bridge/define';
import type { Page, Shell } from '@shell/types';
import type { MainBridge, PayloadArgument, RequestHandler, WebConsoleEventPublisher } from './types';
import { WebConsoleRpcRegistry } from './webConsole/registry';

export function createMainBridge(
  shell: Pick<Shell, 'handle'> & { windows: Pick<Shell['windows'], 'all'> },
): MainBridge {
  const registry = new WebConsoleRpcRegistry();
  let publishToBrowsers: WebConsoleEventPublisher | undefined;

  function register({ channel }: { channel: string }, handler: RequestHandler) {
    // The registry gets the function that is already wrapped by `toResult`, so browsers see the
    // same success and failure records as windows.
    registry.capture(channel, handler);
    return shell.handle(channel, handler);
  }

  return {
    handle: (member, otherwise, handler) =>
      register(member, (_event, ...args) => toResult(otherwise, () => handler(...args))),
    handleFrom: (member, otherwise, handler) =>
      register(member, ({ sender }, ...args) => toResult(otherwise, () => handler(sender, ...args))),
    answer: (member, handler) => register(member, (_event, ...args) => handler(...args)),
    answerFrom: (member, handler) => register(member, ({ sender }, ...args) => handler(sender, ...args)),
    publish({ channel, web }, ...[payload]) {
      for (const window of shell.windows.all()) {
        if (!window.destroyed) window.page.send(channel, payload);
      }
      if (web) publishToBrowsers?.(channel, payload);
    },
    invokeRpc: (method, args, event) => registry.invoke(method, args, event),
    setWebConsoleEventPublisher(publisher) {
      publishToBrowsers = publisher;
    },
  };
}

async function toResult(otherwise: string, work: () => unknown) {
  try {
    // A handler that returns nothing yields just `{ success: true }`, since spreading undefined
    // adds no fields.
    return { success: true, ...((await work()) as object | undefined) };
  } catch (error) {
    return failure(error, otherwise);
  }
}

/** Sends an event to a single page. */
export function sendTo<Payload>(page: Page, { channel }: EventMember<Payload>, ...[payload]: PayloadArgument<Payload>) {
  page.send(channel, payload);
}
