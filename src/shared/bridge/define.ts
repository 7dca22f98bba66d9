import type { IpcResult } from './result';

/** One member of the bridge that asks the main process something and gets an answer. */
export interface RequestMember<Args extends unknown[], Answer> {
  kind: 'request';
  channel: string;
  /** What a browser page of the web console gets: the handler's answer, null without asking, or nothing at all. */
  web: boolean | 'null';
  /** Turns the member's arguments into the handler's, where the two differ. */
  send?: (...args: Args) => unknown[];
  /** Turns the handler's answer into the member's, where the two differ. */
  receive?: (answer: any) => Answer;
}

/** One member that tells the main process something. Nobody waits for an answer, so it has none, not even a failure. */
export interface NoticeMember<Args extends unknown[]> {
  kind: 'notice';
  channel: string;
  /** Carries the arguments' types; never set. */
  args?: Args;
}

/** One member that listens to an event of the main process. */
export interface EventMember<Payload> {
  kind: 'event';
  channel: string;
  /** Carries the payload's type; never set. */
  payload?: Payload;
}

/** One member that listens to one of many like events, told apart by a key. */
export interface KeyedEventMember<Payload> {
  kind: 'keyedEvent';
  channelOf: (key: string) => string;
  /** Carries the payload's type; never set. */
  payload?: Payload;
}

export type BridgeMember = RequestMember<any, any> | NoticeMember<any> | EventMember<any> | KeyedEventMember<any>;
export type BridgeTable = { readonly [name: string]: BridgeMember | BridgeTable };

type Listen<Payload> = (callback: (payload: Payload) => void) => () => void;

/** The object that callers see, made from a table. */
export type BridgeOf<Table> = {
  readonly [Name in keyof Table]: Table[Name] extends RequestMember<infer Args, infer Answer>
    ? (...args: Args) => Promise<Answer>
    : Table[Name] extends NoticeMember<infer Args>
      ? (...args: Args) => void
      : Table[Name] extends EventMember<infer Payload>
        ? Listen<Payload>
        : Table[Name] extends KeyedEventMember<infer Payload>
          ? (key: string, ...rest: Parameters<Listen<Payload>>) => () => void
          : BridgeOf<Table[Name]>;
};

type RequestOptions<Args extends unknown[], Answer> = Partial<
  Pick<RequestMember<Args, Answer>, 'web' | 'send' | 'receive'>
>;

export function request<Args extends unknown[], Answer = IpcResult>(
  channel: string,
  options: RequestOptions<Args, Answer> = {},
): RequestMember<Args, Answer> {
  return { kind: 'request', channel, web: false, ...options };
}

export function notice<Args extends unknown[]>(channel: string): NoticeMember<Args> {
  return { kind: 'notice', channel };
}

export function event<Payload = void>(channel: string): EventMember<Payload> {
  return { kind: 'event', channel };
}

export function keyedEvent<Payload = void>(channelOf: (key: string) => string): KeyedEventMember<Payload> {
  return { kind: 'keyedEvent', channelOf };
}

export function isMember(entry: BridgeMember | BridgeTable): entry is BridgeMember {
  return typeof entry.kind === 'string';
}
