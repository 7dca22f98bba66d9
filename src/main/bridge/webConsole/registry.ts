import type { AnyRequest } from '@shared/bridge/define';
import { webMethods } from '@shared/bridge/webMethods';
import type { Page } from '@shell/types';
import type { RequestHandler } from '../types';

/** Begins the error of a call that browsers can't make. */
export const METHOD_NOT_FOUND = 'WEB_RPC_METHOD_NOT_FOUND:';

type Methods = ReadonlyMap<string, AnyRequest>;

/** Keeps the request handlers of the windows, so that they can also answer calls from browsers. */
export class WebConsoleRpcRegistry {
  private readonly handlers = new Map<string, RequestHandler>();

  constructor(private readonly methods: Methods = webMethods) {}

  capture(channel: string, handler: RequestHandler) {
    this.handlers.set(channel, handler);
  }

  async invoke(method: string, args: unknown[], event: { sender: Page }): Promise<unknown> {
    const member = this.methods.get(method);
    if (!member) throw new Error(`${METHOD_NOT_FOUND}${method}`);
    if (member.web === 'null') return null;
    const handler = this.handlers.get(member.channel);
    if (!handler) throw new Error(`WEB_RPC_HANDLER_NOT_READY:${member.channel}`);
    const answer = await handler(event, ...(member.send?.(...args) ?? args));
    return member.receive?.(answer) ?? answer;
  }
}
