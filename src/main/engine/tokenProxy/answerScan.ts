import { isCrubelAIQuotaExhaustedError } from '@shared/cowork/errors/classify';
import { isRecord, parseJson, recordOf } from '@shared/json';
import { createParser } from 'eventsource-parser';

export interface QuotaError {
  message: string;
  code?: string | number;
}

/** How an answer said that it is complete. The highest rank counts. */
const PROXY_SSE_TERMINAL_KIND_PRIORITY = { error: 3, done: 2, message_stop: 2, finish_reason: 1 } as const;
export type ProxySSETerminalKind = keyof typeof PROXY_SSE_TERMINAL_KIND_PRIORITY;

const RECENT_MS = 60_000;

/** Remembers the latest error that says the account's credits are used up, until somebody asks or it is old. */
export class RecentQuotaError {
  private latest?: { error: QuotaError; seenAt: number };

  remember(error: QuotaError) {
    this.latest = { error, seenAt: Date.now() };
  }

  consume(): QuotaError | null {
    const { latest } = this;
    this.latest = undefined;
    return latest && Date.now() - latest.seenAt <= RECENT_MS ? latest.error : null;
  }
}

/** Reads along with a streamed answer. Without a terminal kind at its end, the answer was cut off. */
export class AnswerScan {
  terminalKind: ProxySSETerminalKind | null = null;
  eventCount = 0;
  private readonly decoder = new TextDecoder();
  private readonly parser = createParser({ onEvent: ({ event, data }) => this.inspect(data, event) });

  constructor(private readonly onQuotaError: (error: QuotaError) => void) {}

  feed(chunk: Uint8Array) {
    this.parser.feed(this.decoder.decode(chunk, { stream: true }));
  }

  /** The last event counts even if the empty line after it is missing. */
  end() {
    this.parser.feed(`${this.decoder.decode()}\n\n`);
  }

  private inspect(payload: string, event = '') {
    this.eventCount += 1;
    const error = extractQuotaErrorFromProxyErrorPayload(payload, event);
    if (error) this.onQuotaError(error);
    const kind = classifyTerminalProxySSEPacket(payload, event);
    if (kind && rankOf(kind) > rankOf(this.terminalKind)) this.terminalKind = kind;
  }
}

const rankOf = (kind: ProxySSETerminalKind | null) => (kind ? PROXY_SSE_TERMINAL_KIND_PRIORITY[kind] : 0);

function classifyTerminalProxySSEPacket(payload: string, event: string): ProxySSETerminalKind | null {
  if (!payload) return null;
  if (event === 'error') return 'error';
  if (payload === '[DONE]') return 'done';
  if (event === 'message_stop') return 'message_stop';
  const body = parseJson(payload);
  if (!isRecord(body)) return null;
  if (isErrorBody(body)) return 'error';
  if (body.type === 'message_stop') return 'message_stop';
  const isFinished = Array.isArray(body.choices) && body.choices.some(choice => isRecord(choice) && hasReason(choice));
  return isFinished ? 'finish_reason' : null;
}

/** Returns the error if the payload says that the account's credits are used up. */
export function extractQuotaErrorFromProxyErrorPayload(payload: string, event = ''): QuotaError | null {
  const body = parseJson(payload);
  if (body === undefined) {
    return event === 'error' && isCrubelAIQuotaExhaustedError(payload) ? { message: payload } : null;
  }
  if (!isRecord(body) || !(event === 'error' || isErrorBody(body))) return null;
  const inner = recordOf(body.error);
  const message = [inner.message, body.message, body.error].find(isFilled) ?? '';
  const code = [inner.code, body.code].find(isCode);
  if (!isCrubelAIQuotaExhaustedError(`${message} ${code ?? ''} ${payload}`)) return null;
  return { message: message || payload, ...(code !== undefined && { code }) };
}

const isErrorBody = ({ type, error }: Record<string, unknown>) => type === 'error' || (error ?? null) !== null;
const hasReason = ({ finish_reason: reason }: Record<string, unknown>) => (reason ?? '') !== '';
const isFilled = (value: unknown): value is string => typeof value === 'string' && value !== '';
const isCode = (value: unknown): value is string | number => typeof value === 'string' || typeof value === 'number';
