import type { BridgeTable } from '@shared/bridge/define';
import type { Page } from '@shell/types';
import type { RequestHandler } from './types';

/** A method of this channel answers null in the browser without reaching a handler. */
export const NULL_CHANNEL = 'web-console:null';

export interface WebRpcMethod {
  channel: string;
  transformArgs?: (args: unknown[]) => unknown[] | undefined;
  transformResult?: (result: unknown) => unknown;
}

/** What a paired browser may call: the bridge members marked for the web, under their path ("agents.update"). */
export function webRpcMethods(table: BridgeTable, prefix = ''): Map<string, WebRpcMethod> {
  const methods = new Map<string, WebRpcMethod>();
  for (const [name, entry] of Object.entries(table)) {
    const path = `${prefix}${name}`;
    if (!isMember(entry)) {
      for (const method of webRpcMethods(entry, `${path}.`)) methods.set(...method);
    } else if (entry.kind === 'request' && entry.web) {
      const { channel, send, receive } = entry;
      methods.set(path, { channel, transformArgs: send && (args => send(...args)), transformResult: receive });
    }
  }
  return methods;
}

function isMember(entry: BridgeTable[string]): entry is Exclude<BridgeTable[string], BridgeTable> {
  return typeof entry.kind === 'string';
}

/** Holds every request handler of the desktop bridge, so that a browser's call is answered by the same one. */
export class WebConsoleRpcRegistry {
  private readonly handlers = new Map<string, RequestHandler>();

  constructor(private readonly methods: Map<string, WebRpcMethod>) {}

  capture(channel: string, handler: RequestHandler) {
    this.handlers.set(channel, handler);
  }

  isKnownWebRpcMethod(method: string) {
    return this.methods.has(method);
  }

  async invoke(method: string, args: unknown[], event: { sender: Page }): Promise<unknown> {
    const entry = this.methods.get(method);
    if (!entry) throw new Error(`WEB_RPC_METHOD_NOT_FOUND:${method}`);
    if (entry.channel === NULL_CHANNEL) return null;
    const handler = this.handlers.get(entry.channel);
    if (!handler) throw new Error(`WEB_RPC_HANDLER_NOT_READY:${entry.channel}`);
    const answer = await handler(event, ...(entry.transformArgs?.(args) ?? args));
    return entry.transformResult?.(answer) ?? answer;
  }
}
