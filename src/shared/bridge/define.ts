/** One member of the bridge that asks the main process something and gets an answer. */
export interface RequestMember<Args extends unknown[], Answer> {
  kind: 'request';
  channel: string;
  /** Whether a browser page of the web console may call it too. */
  web: boolean;
  /** Turns the member's arguments into the handler's, where the two differ. */
  send?: (...args: Args) => unknown[];
  /** Turns the handler's answer into the member's, where the two differ. */
  receive?: (answer: any) => Answer;
}

/** One member that listens to an event of the main process. */
export interface EventMember<Payload> {
  kind: 'event';
  channel: string;
  /** Carries the payload's type; never set. */
  payload?: Payload;
}

export type BridgeTable = { [name: string]: RequestMember<any, any> | EventMember<any> | BridgeTable };

/** The object that callers see, made from a table. */
export type BridgeOf<Table> = {
  [Name in keyof Table]: Table[Name] extends RequestMember<infer Args, infer Answer>
    ? (...args: Args) => Promise<Answer>
    : Table[Name] extends EventMember<infer Payload>
      ? (callback: (payload: Payload) => void) => () => void
      : BridgeOf<Table[Name]>;
};

type RequestOptions<Args extends unknown[], Answer> = Partial<
  Pick<RequestMember<Args, Answer>, 'web' | 'send' | 'receive'>
>;

export function request<Args extends unknown[], Answer = unknown>(
  channel: string,
  options: RequestOptions<Args, Answer> = {},
): RequestMember<Args, Answer> {
  return { kind: 'request', channel, web: false, ...options };
}

export function event<Payload = void>(channel: string): EventMember<Payload> {
  return { kind: 'event', channel };
}
