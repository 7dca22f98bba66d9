/*
 * Runs an HTTP server on the loopback address that plays scripted turns, one for each POST to a
 * known address, in the wire format that the request path calls for. A request is read whole,
 * recorded and given the next turn, which is settled into parts or a refusal; a dialect then
 * renders it as server-sent events or as one JSON object. The script, the record of requests and
 * the waiting promises are shared between the server and the returned object, so turns can be
 * added while it runs. The dialects hold the formats; the code here decides order, timing and how
 * the connection ends.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { anthropicMessages } from './anthropicMessages';
import { gemini } from './gemini';
import { openaiCompletions } from './openaiCompletions';
import { openaiResponses } from './openaiResponses';
import type { Answer, ApiKind, Dialect, Finish, Part, Refusal, ScriptedRequest, Turn, Usage } from './turns';

export type { ApiKind, Part, Refusal, ScriptedRequest, Turn, Usage } from './turns';

/**
 * A provider of language models that says what the test wrote. Each request takes the next turn:
 *
 *     const model = await startScriptedModel([
 *       [{ thinking: 'I need the file.' }, { tool: 'read', input: { path: 'a.txt' } }],
 *       { status: 429, message: 'slow down', headers: { 'retry-after': '1' } },
 *       request => `You sent ${request.body.messages.length} messages.`,
 *     ]);
 *
 * Which of the four kinds of API it speaks follows from the address asked: any base below `url` will do.
 */
export interface ScriptedModel {
  url: string;
  /** Every request so far, oldest first. */
  requests: ScriptedRequest[];
  /** Adds turns. */
  play(...turns: Turn[]): void;
  /** The request of that number (from 1), as soon as it has come. */
  requested(number: number): Promise<ScriptedRequest>;
  stop(): Promise<void>;
}

const dialects: Record<ApiKind, Dialect> = {
  'openai-completions': openaiCompletions,
  'openai-responses': openaiResponses,
  'anthropic-messages': anthropicMessages,
  'google-generative-ai': gemini,
};

/**
 * Anchored at the end only, so `/chat/completions` and `/v1/chat/completions` both match. They are
 * tested against the path without its query.
 */
const addresses: Array<[RegExp, ApiKind]> = [
  [/\/chat\/completions$/, 'openai-completions'],
  [/\/responses$/, 'openai-responses'],
  [/\/messages$/, 'anthropic-messages'],
  [/:(streamGenerateContent|generateContent)$/, 'google-generative-ai'],
];

export async function startScriptedModel(turns: Turn[] = []): Promise<ScriptedModel> {
  // A copy, because `shift` would otherwise empty the caller's array.
  const script = [...turns];
  const requests: ScriptedRequest[] = [];
  const waiting: Array<{ number: number; resolve(request: ScriptedRequest): void }> = [];

  const server = createServer((incoming, response) => {
    // Whatever fails while answering, such as a body that is not JSON or a turn function that
    // throws, reaches the client as a dropped connection.
    answer(incoming, response).catch(() => response.destroy());
  });

  async function answer(incoming: IncomingMessage, response: ServerResponse) {
    const { pathname } = new URL(incoming.url!, 'http://scripted');
    const api = addresses.find(([pattern]) => pattern.test(pathname))?.[1];
    const bytes = await readAll(incoming);
    // Comes before the recording, so a wrong address uses up no turn and is not counted in
    // `requests`.
    if (incoming.method !== 'POST' || !api) {
      return sendJson(response, 404, { error: { message: `no such address: ${incoming.method} ${pathname}` } });
    }

    const body = JSON.parse(bytes.toString());
    // Where the body names no model, the path may: `/v1/models/m:generateContent` gives `m`.
    const model = body.model ?? /models\/([^:]+):/.exec(pathname)?.[1] ?? '';
    const request = { api, path: incoming.url!, headers: incoming.headers, body, model, abandoned: false };
    requests.push(request);
    // The length grows by one with each request, so an entry is met once and may stay in the list
    // afterwards.
    for (const { number, resolve } of waiting) if (number === requests.length) resolve(request);
    // "close" follows a complete answer as well as a broken one; `writableFinished` tells them
    // apart. Listening starts before the turn is settled, so a client that leaves during a slow
    // turn function is noticed too.
    response.once('close', () => {
      request.abandoned = !response.writableFinished;
    });

    const dialect = dialects[api];
    // Nothing is awaited between recording the request and `shift`, so overlapping requests get
    // their turns in the order in which they were recorded.
    const turn = await settle(script.shift(), request);
    if (turn === undefined) {
      return sendJson(response, 400, dialect.error(400, `the script has no turn for request ${requests.length}`));
    }
    if (isRefusal(turn)) return refuse(response, dialect, turn);

    // Four bytes or characters count as one token: the turn `[{"text":"hello"}]` has 18 characters
    // and so 5 output tokens. A `usage` part replaces both numbers.
    const guessed = { input: Math.ceil(bytes.length / 4), output: Math.ceil(JSON.stringify(turn).length / 4) };
    const streams = api === 'google-generative-ai' ? pathname.endsWith(':streamGenerateContent') : body.stream === true;
    if (!streams) return sendJson(response, 200, dialect.whole(model, gather(turn, guessed)));
    await stream(response, dialect, model, turn, guessed);
  }

  // Port 0 lets the system choose a free one, which is known only once the server listens.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    play: (...more) => void script.push(...more),
    requested: number =>
      new Promise(resolve => {
        const request = requests[number - 1];
        if (request) resolve(request);
        else waiting.push({ number, resolve });
      }),
    async stop() {
      // `close` calls back only when the last connection has ended, so those still open, perhaps
      // in an endless pause, are cut before the wait.
      const closed = new Promise(resolve => server.close(resolve));
      server.closeAllConnections();
      await closed;
    },
  };
}

/**
 * Calls functions until something else comes out, since a turn function may return another one. A
 * string becomes one text part and a single part a list; `undefined` means that the script is
 * over, while an empty list is a valid, empty answer.
 */
async function settle(turn: Turn | undefined, request: ScriptedRequest): Promise<Part[] | Refusal | undefined> {
  if (typeof turn === 'function') return settle(await turn(request), request);
  if (typeof turn === 'string') return [{ text: turn }];
  if (turn === undefined || Array.isArray(turn) || isRefusal(turn)) return turn;
  return [turn];
}

const isRefusal = (turn: Part | Part[] | Refusal): turn is Refusal => 'status' in turn;

function refuse(response: ServerResponse, dialect: Dialect, { status, message, headers, body }: Refusal) {
  for (const [name, value] of Object.entries(headers ?? {})) response.setHeader(name, value);
  // Goes out without a content type unless the refusal's headers name one.
  if (typeof body === 'string') return void response.writeHead(status).end(body);
  sendJson(response, status, body ?? dialect.error(status, message ?? `scripted refusal ${status}`));
}

function sendJson(response: ServerResponse, status: number, body: object) {
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
}

async function stream(response: ServerResponse, dialect: Dialect, model: string, parts: Part[], guessed: Usage) {
  const speech = dialect.speech(model);
  const left = new AbortController();
  response.once('close', () => left.abort());
  response.writeHead(200, { 'content-type': 'text/event-stream' });

  // Bytes are collected here and written together; whatever must be seen earlier needs a `flush`.
  let held = speech.begin();
  const flush = async () => {
    const bytes = held;
    held = '';
    // A full buffer makes the script wait for the client. "drain" never comes once the client has
    // left, so the signal ends the wait by rejecting.
    if (bytes && !response.write(bytes)) await once(response, 'drain', { signal: left.signal });
  };
  const say = async (bytes: string) => {
    held += bytes;
    if (held.length > 16_384) await flush();
  };

  let calls = false;
  let usage = guessed;
  let finish: Finish | undefined;
  for (const part of parts) {
    if (left.signal.aborted) return;
    if ('text' in part) for (const piece of split(part.text, part.pieces)) await say(speech.text(piece));
    else if ('thinking' in part) {
      for (const piece of split(part.thinking, part.pieces)) await say(speech.thinking(piece));
      if (part.signature) await say(speech.signature(part.signature));
    } else if ('tool' in part) {
      calls = true;
      await say(speech.tool(callOf(part)));
    } else if ('raw' in part) await say(part.raw);
    else if ('usage' in part) usage = part.usage;
    else if ('finish' in part) finish = part.finish;
    else {
      // The client must have everything said so far before the break or the wait. A quiet cut then
      // ends the response without the dialect's closing events.
      await flush();
      if ('cut' in part) return void (part.cut === 'quietly' ? response.end() : response.destroy());
      await pause(part.pause, left.signal);
    }
  }
  // An explicit finish wins over the one derived from tool calls.
  response.end(held + speech.end(finish ?? (calls ? 'toolCalls' : 'stop'), usage));
}

/**
 * Pauses, cuts and raw bytes have no place in a single JSON object and are passed over.
 */
function gather(parts: Part[], guessed: Usage): Answer {
  const answer: Answer = { text: '', thinking: '', tools: [], finish: 'stop', usage: guessed };
  for (const part of parts) {
    if ('text' in part) answer.text += part.text;
    else if ('thinking' in part) answer.thinking += part.thinking;
    else if ('tool' in part) answer.tools.push(callOf(part));
    else if ('usage' in part) answer.usage = part.usage;
  }
  const finish = parts.find(part => 'finish' in part)?.finish;
  return { ...answer, finish: finish ?? (answer.tools.length ? 'toolCalls' : 'stop') };
}

/**
 * Shared by all models of the process, so generated ids do not repeat between them.
 */
let callIds = 0;

function callOf(part: Extract<Part, { tool: string }>) {
  const input = typeof part.input === 'string' ? part.input : JSON.stringify(part.input);
  return { id: part.id ?? `call_${++callIds}`, name: part.tool, input, signature: part.signature };
}

/** Equal pieces, never through the middle of a character. */
function split(text: string, pieces = Math.min(8, Math.ceil(text.length / 8))): string[] {
  // Rounding up can give fewer pieces than asked: 16 characters in 9 pieces have size 2, which
  // makes 8. Empty text gives no piece.
  const size = Math.max(1, Math.ceil(text.length / pieces));
  const list: string[] = [];
  for (let from = 0; from < text.length; ) {
    let to = from + size;
    // A cut before the second half of a surrogate pair moves on by one: `a📖` with size 2 is cut at
    // 3, not 2.
    if (/[\uDC00-\uDFFF]/.test(text[to] ?? '')) to++;
    list.push(text.slice(from, to));
    from = to;
  }
  return list;
}

async function pause(time: number | Promise<unknown>, left: AbortSignal) {
  if (typeof time === 'number') return void (await sleep(time, undefined, { signal: left }).catch(() => {}));
  // Leaving ends the wait even if the promise never settles.
  await Promise.race([time, new Promise(resolve => left.addEventListener('abort', resolve, { once: true }))]);
}

async function readAll(incoming: IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = [];
  for await (const chunk of incoming) chunks.push(chunk);
  return Buffer.concat(chunks);
}
