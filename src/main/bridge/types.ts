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

type Now<Value> = Value | Promise<Value>;
// Conditional, so that the compiler settles on the member before it reads the handler: `true` would become `boolean`.
type Handler<Member, Before extends unknown[], Answer> = Member extends Answering
  ? (...args: [...Before, ...SentOf<Member>]) => Now<Answer>
  : never;
type Answering = AnyRequest | NoticeMember<unknown[]>;

/**
 * What the domains of the main process need of the windows. Handed to each when it is built. A member has one handler,
 * which the web console reaches too. The page that asks is seen only by handlers registered with `…From`.
 */
export interface MainBridge {
  /** Answers with the handler's payload and `success: true`. An error becomes a failure record with its message, else `otherwise`. */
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

  /** Answers with what the handler returns, as it is. Also takes notices, whose answer nobody hears. */
  answer<Member extends Answering>(member: Member, handler: Handler<Member, [], ReceivedOf<Member>>): Off;
  answerFrom<Member extends Answering>(member: Member, handler: Handler<Member, [page: Page], ReceivedOf<Member>>): Off;

  /** Sends an event to every live window, and to the paired browsers if the table lets them hear it. */
  publish<Payload>(event: EventMember<Payload>, ...payload: PayloadArgument<Payload>): void;
}

/** Events without a payload are published without a second argument. */
export type PayloadArgument<Payload> = undefined extends Payload ? [payload?: Payload] : [payload: Payload];

/** A handler as the shell and the web console know it. */
export type RequestHandler = Parameters<Shell['handle']>[1];
