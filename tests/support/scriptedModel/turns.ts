/** The four ways in which providers speak, by the names that the configuration uses. */
export type ApiKind = 'openai-completions' | 'openai-responses' | 'anthropic-messages' | 'google-generative-ai';

export interface Usage {
  /** Cached tokens included. */
  input: number;
  output: number;
  cached?: number;
}

export type Finish = 'stop' | 'toolCalls' | 'length' | 'contentFilter';

export type Part =
  /** `pieces`: in how many deltas it comes. */
  | { text: string; pieces?: number }
  /** `signature`: what the provider wants back with it (encrypted reasoning, thought signature). */
  | { thinking: string; pieces?: number; signature?: string }
  /** A text as `input` goes out as it stands, so it may be broken JSON. */
  | { tool: string; input: object | string; id?: string; signature?: string }
  /** Milliseconds, or until the promise settles. */
  | { pause: number | Promise<unknown> }
  /** Drops the connection in the middle of the answer; "quietly" ends it there as if it were whole. */
  | { cut: true | 'quietly' }
  /** Bytes of the stream as they stand. */
  | { raw: string }
  | { usage: Usage }
  /** Else: "toolCalls" after a tool call, "stop" after anything else. */
  | { finish: Finish };

/** An answer that is no stream: a refusal, or a web page with status 200. */
export interface Refusal {
  status: number;
  message?: string;
  headers?: Record<string, string>;
  /** In place of the provider's usual error object. */
  body?: string | object;
}

export type Turn = string | Part | Part[] | Refusal | ((request: ScriptedRequest) => Turn | Promise<Turn>);

export interface ScriptedRequest {
  api: ApiKind;
  /** The request target, query included. */
  path: string;
  headers: Record<string, string | string[] | undefined>;
  body: any;
  model: string;
  /** The client left before the answer was complete. */
  abandoned: boolean;
}

/** One answer as its provider writes it; every method returns bytes for the wire. */
export interface Speech {
  begin(): string;
  text(delta: string): string;
  thinking(delta: string): string;
  /** Ends a thinking block. */
  signature(value: string): string;
  tool(call: { id: string; name: string; input: string; signature?: string }): string;
  end(finish: Finish, usage: Usage): string;
}

/** The same answer in one piece, for requests that ask for no stream. */
export interface Answer {
  text: string;
  thinking: string;
  tools: Array<{ id: string; name: string; input: string; signature?: string }>;
  finish: Finish;
  usage: Usage;
}

export interface Dialect {
  speech(model: string): Speech;
  whole(model: string, answer: Answer): object;
  error(status: number, message: string): object;
}

export const sse = (data: object, event?: string) =>
  `${event ? `event: ${event}\n` : ''}data: ${JSON.stringify(data)}\n\n`;
