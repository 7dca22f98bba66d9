import type {
  AnyRequest,
  EventMember,
  FailureTextOf,
  NoticeMember,
  PayloadOf,
  ReceivedOf,
  SentOf,
} from '@shared/bridge/define';
import type { Off, Page, Shell } from '@shell/types';
import type { WebConsoleRpcRegistry } from './webConsole/registry';

type Now<Value> = Value | Promise<Value>;
// Written as a conditional type to make the compiler infer the member first. Otherwise `true` in an answer would become
// `boolean`.
type Handler<Member, Before extends unknown[], Answer> = Member extends Answering
  ? (...args: [...Before, ...SentOf<Member>]) => Now<Answer>
  : never;
type Answering = AnyRequest | NoticeMember<unknown[]>;

/**
 * How the domains of the main process talk to the windows. Each member has one handler, which also serves the web
 * console. Only handlers registered with `…From` know which page is asking.
 */
export interface MainBridge {
  /**
   * Returns the handler's result with `success: true`. If it throws, returns a failure record with the error's message,
   * or `otherwise`.
   */
  handle<Member extends AnyRequest>(
    member: Member,
    otherwise: FailureTextOf<Member>,
    handler: Handler<Member, [], PayloadOf<Member>>,
  ): Off;
  handleFrom<Member extends AnyRequest>(
    member: Member,
    otherwise: FailureTextOf<Member>,
    handler: Handler<Member, [page: Page], PayloadOf<Member>>,
  ): Off;

  /** Returns the handler's result unchanged. Also handles notices, which have no answer. */
  answer<Member extends Answering>(member: Member, handler: Handler<Member, [], ReceivedOf<Member>>): Off;
  answerFrom<Member extends Answering>(member: Member, handler: Handler<Member, [page: Page], ReceivedOf<Member>>): Off;

  /** Sends an event to all windows, and to paired browsers if the table allows it. */
  publish<Payload>(event: EventMember<Payload>, ...payload: PayloadArgument<Payload>): void;

  /** Answers a browser's call with the handler of the windows. `method` is the member's path: "cowork.startSession". */
  invokeRpc: WebConsoleRpcRegistry['invoke'];

  /** Sets the function that sends events to the paired browsers. */
  setWebConsoleEventPublisher(publisher: WebConsoleEventPublisher): void;
}

export type WebConsoleEventPublisher = (topic: string, payload: unknown) => void;

/** Makes the payload optional for events without one. */
export type PayloadArgument<Payload> = undefined extends Payload ? [payload?: Payload] : [payload: Payload];

/** A handler in the form that the shell and the web console expect. */
export type RequestHandler = Parameters<Shell['handle']>[1];
