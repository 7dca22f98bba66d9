import type { IpcFailure, IpcResult } from './result';

/** One member of the bridge that asks the main process something and gets an answer. */
export interface RequestMember<Args extends unknown[], Answer, Sent extends unknown[] = Args, Received = Answer> {
  kind: 'request';
  channel: string;
  /**
   * What a call from a browser returns: the handler's answer (true), null without asking the handler, or an error
   * (false).
   */
  web: boolean | 'null';
  /** Turns the member's arguments into the handler's, where the two differ. */
  send?(...args: Args): Sent;
  /** Turns the handler's answer into the member's, where the two differ. */
  receive?(answer: Received): Answer;
}

/** One member that sends a notice to the main process. It has no answer, so nobody learns of a failure. */
export interface NoticeMember<Args extends unknown[]> {
  kind: 'notice';
  channel: string;
  /** Only carries the arguments' types; never set. */
  args?: Args;
}

/** One member that listens to an event of the main process. */
export interface EventMember<Payload> {
  kind: 'event';
  channel: string;
  /** Whether the browser pages of the web console hear it too. */
  web: boolean;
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

export type AnyRequest = RequestMember<unknown[], unknown>;
export type BridgeMember = AnyRequest | NoticeMember<unknown[]> | EventMember<unknown> | KeyedEventMember<unknown>;
export type BridgeTable = { readonly [name: string]: BridgeMember | BridgeTable };

type Listen<Payload> = (callback: (payload: Payload) => void) => () => void;

/** The bridge object that callers use, made from a table. */
export type BridgeOf<Table> = {
  readonly [Name in keyof Table]: Table[Name] extends RequestMember<infer Args, infer Answer, unknown[], unknown>
    ? (...args: Args) => Promise<Answer>
    : Table[Name] extends NoticeMember<infer Args>
      ? (...args: Args) => void
      : Table[Name] extends EventMember<infer Payload>
        ? Listen<Payload>
        : Table[Name] extends KeyedEventMember<infer Payload>
          ? (key: string, ...rest: Parameters<Listen<Payload>>) => () => void
          : BridgeOf<Table[Name]>;
};

/** The arguments that reach the member's handler. */
export type SentOf<Member> =
  Member extends RequestMember<infer _Args, infer _Answer, infer Sent, infer _Received>
    ? Sent
    : Member extends NoticeMember<infer Args>
      ? Args
      : never;

/** The result of the member's handler. Notices have none. */
export type ReceivedOf<Member> =
  Member extends RequestMember<infer _Args, infer _Answer, infer _Sent, infer Received> ? Received : unknown;

type WithoutSuccess<Result> = Result extends { success: true } ? Omit<Result, 'success'> : never;
// biome-ignore lint/suspicious/noConfusingVoidType: a handler without anything to say ends without a return.
type NothingIfEmpty<Payload> = {} extends Payload ? (Payload & object) | void : Payload;

/** The member's answer without its mark of success, or the whole record of a failure. */
export type PayloadOf<Member> =
  NothingIfEmpty<WithoutSuccess<ReceivedOf<Member>>> | Extract<ReceivedOf<Member>, { success: false }>;

/** The type of the failure text. Members that promise more than a plain failure record can't have one. */
export type FailureTextOf<Member> = IpcFailure extends ReceivedOf<Member> ? string : never;

/** The type arguments are the member's arguments, its result and, where the handler's differ, the handler's own. */
export function request<Args extends unknown[], Answer = IpcResult>(
  channel: string,
  options?: { web?: boolean | 'null' },
): RequestMember<Args, Answer>;
export function request<Args extends unknown[], Answer, Sent extends unknown[]>(
  channel: string,
  options: { web?: boolean | 'null'; send: (...args: Args) => Sent },
): RequestMember<Args, Answer, Sent>;
export function request<Args extends unknown[], Answer, Sent extends unknown[], Received>(
  channel: string,
  options: { web?: boolean | 'null'; send?: (...args: Args) => Sent; receive: (answer: Received) => Answer },
): RequestMember<Args, Answer, Sent, Received>;
export function request(channel: string, options: Partial<AnyRequest> = {}): AnyRequest {
  return { kind: 'request', channel, web: false, ...options };
}

export function notice<Args extends unknown[]>(channel: string): NoticeMember<Args> {
  return { kind: 'notice', channel };
}

export function event<Payload = void>(channel: string, { web = false } = {}): EventMember<Payload> {
  return { kind: 'event', channel, web };
}

export function keyedEvent<Payload = void>(channelOf: (key: string) => string): KeyedEventMember<Payload> {
  return { kind: 'keyedEvent', channelOf };
}

/** Returns the event for this key. */
export function eventOf<Payload>({ channelOf }: KeyedEventMember<Payload>, key: string): EventMember<Payload> {
  return event(channelOf(key));
}

export function isMember(entry: BridgeMember | BridgeTable): entry is BridgeMember {
  return typeof entry.kind === 'string';
}
