/*
 * Sends a request to a language model and collects the streamed answer. callModel repeats the
 * request as long as adaptTo finds something to change after a failure; call makes a single
 * attempt and feeds the parts of the stream to AnswerSoFar. The caller owns that object and passes
 * it in, so what has arrived stays readable after a throw. Errors from the stream are sorted into
 * kinds of ModelFailure, since the next step depends on the kind. A stop takes precedence over
 * them and surfaces as an abort.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import type {
  LanguageModelV3CallOptions,
  LanguageModelV3FunctionTool,
  LanguageModelV3Message,
  LanguageModelV3Prompt,
  LanguageModelV3StreamPart,
} from '@ai-sdk/provider';
import { isRecord, parseJson } from '@shared/json';
import type { ModelThinkingLevel } from '@shared/providers/thinkingProfiles';
import { FailoverReason, type MessageUsage, OpenClawApi } from '@shared/runtime';
import type { StoredAssistantMessage } from '../sessions/message';
import type { Tool } from '../tools/types';
import type { Model } from './catalog';
import { adaptTo, adaptToCutAnswer, type Extras, extrasOf } from './extras';
import { brokenStream, connectionFailure, emptyStream, errorInAnswer, ModelFailure } from './failure';
import { callOptions, idleSecondsOf, openModel, withOutputLimit } from './provider';

export interface ModelRequest {
  model: Model;
  prompt: LanguageModelV3Prompt;
  tools: readonly Tool[];
  level: ModelThinkingLevel;
  /** The model sees the tools, but must not call them. */
  withoutCalls?: boolean;
  /** The tokens that the context window has left for the answer. */
  room?: number;
  stopped: AbortSignal;
}

/**
 * How long parts are read in one go before other work of the process gets a turn.
 */
const SLICE_MS = 5;

/** Called while the answer arrives. */
export type AnswerListener = (stream: 'assistant' | 'thinking', text: () => string) => void;

export const StopReason = {
  Stop: 'stop',
  Length: 'length',
  ToolCalls: 'toolCalls',
  ContentFilter: 'contentFilter',
  Aborted: 'aborted',
  Error: 'error',
} as const;

/**
 * Lists just the reasons that differ from a normal end. Others fall back to stop in stopReason.
 */
const STOP_REASONS: Record<string, string> = {
  length: StopReason.Length,
  'tool-calls': StopReason.ToolCalls,
  'content-filter': StopReason.ContentFilter,
};

/** The answer as received so far. After a stop or a failure, this part remains. */
export class AnswerSoFar {
  readonly content: StoredAssistantMessage['content'] = [];
  /** Tool inputs that are not a JSON object, by call id. */
  readonly brokenInputs = new Map<string, string>();
  usage?: MessageUsage;
  finish?: string;
  /**
   * Holds the same objects as content, so text added through this map shows up there, in the order
   * in which the blocks were opened.
   */
  private readonly byId = new Map<string, StoredAssistantMessage['content'][number]>();

  constructor(private readonly listener: AnswerListener) {}

  get text(): string {
    return this.content.flatMap(block => (block.type === 'text' ? [block.text] : [])).join('\n');
  }

  /**
   * Thoughts don't count: an answer of nothing but thoughts is empty, while a single tool call is
   * enough to fill it.
   */
  get isEmpty(): boolean {
    return !this.text.trim() && !this.content.some(block => block.type === 'toolCall');
  }

  get stopReason(): string {
    return STOP_REASONS[this.finish ?? ''] ?? StopReason.Stop;
  }

  get thinking(): string {
    return this.content.flatMap(block => (block.type === 'thinking' ? [block.thinking] : [])).join('\n\n');
  }

  /**
   * The ids get the kind as a prefix, because a text and a thought may carry the same id and would
   * otherwise share a block. Kinds of parts that are not listed are ignored.
   */
  take(part: LanguageModelV3StreamPart): void {
    switch (part.type) {
      case 'text-start':
        this.open(`text ${part.id}`, { type: 'text', text: '' }, part.providerMetadata);
        break;
      case 'reasoning-start':
        this.open(`thinking ${part.id}`, { type: 'thinking', thinking: '' }, part.providerMetadata);
        break;
      case 'text-delta':
      case 'text-end':
        this.grow(`text ${part.id}`, part);
        break;
      case 'reasoning-delta':
      case 'reasoning-end':
        this.grow(`thinking ${part.id}`, part);
        break;
      case 'tool-call':
        this.addCall(part);
        break;
      case 'finish':
        this.finish = part.finishReason.unified;
        this.usage = usageOf(part.usage);
    }
  }

  private open(id: string, block: StoredAssistantMessage['content'][number], providerData: any): void {
    // Text and thoughts can alternate. Each continues its own block.
    if (this.byId.has(id)) return;
    if (providerData) block.providerData = providerData;
    this.byId.set(id, block);
    this.content.push(block);
  }

  private grow(id: string, part: { delta?: string; providerMetadata?: any }): void {
    const block = this.byId.get(id);
    if (!block) return;
    // Comes before the check for a delta, because an end part has no text but can still bring
    // provider data.
    if (part.providerMetadata) block.providerData = mergeData(block.providerData, part.providerMetadata);
    if (!part.delta) return;
    if (block.type === 'text') {
      block.text += part.delta;
      // Passes a function, so the whole text is joined only if the listener wants it. It returns
      // the text as of that moment, which may be longer than when the listener was called.
      this.listener('assistant', () => this.text);
    } else if (block.type === 'thinking') {
      block.thinking += part.delta;
      this.listener('thinking', () => this.thinking);
    }
  }

  private addCall({
    toolCallId,
    toolName,
    input,
    providerMetadata,
  }: Extract<LanguageModelV3StreamPart, { type: 'tool-call' }>) {
    const parsed = parseInput(input);
    // A call with broken input stays in the answer with empty arguments, and its raw text is kept
    // here. The input 7 is valid JSON but no object, so it lands here too; a blank input counts as
    // an empty object.
    if (!parsed) this.brokenInputs.set(toolCallId, input);
    this.content.push({
      type: 'toolCall',
      id: toolCallId,
      name: toolName,
      arguments: parsed ?? {},
      ...(providerMetadata && { providerData: providerMetadata as any }),
    });
  }
}

/**
 * Merges within each provider: p with a = 1 and then p with b = 2 gives p with both. A plain
 * spread of the two would lose a.
 */
const mergeData = (old: any, added: any) => {
  const merged = { ...old };
  for (const [provider, data] of Object.entries<any>(added)) merged[provider] = { ...merged[provider], ...data };
  return merged;
};

function parseInput(text: string): Record<string, unknown> | undefined {
  const value = text.trim() ? parseJson(text) : {};
  return isRecord(value) ? value : undefined;
}

/**
 * Without any totals the usage is unknown, which differs from zero. Cached tokens are already part
 * of the input and are not added again: 1,000 in, 800 of them cached, and 50 out make 1,050.
 */
function usageOf({ inputTokens, outputTokens }: Extract<LanguageModelV3StreamPart, { type: 'finish' }>['usage']) {
  if (inputTokens.total === undefined && outputTokens.total === undefined) return undefined;
  const input = inputTokens.total ?? 0;
  const output = outputTokens.total ?? 0;
  return { input, output, cacheRead: inputTokens.cacheRead ?? 0, totalTokens: input + output };
}

/** Sends one request and reads the whole answer. Throws only `ModelFailure`, or the abort after a stop. */
export async function callModel(request: ModelRequest, answer: AnswerSoFar): Promise<void> {
  for (;;) {
    // Read again in each round, because adaptTo may have changed what applies to this model.
    const extras = extrasOf(request.model);
    const model = withOutputLimit(request.model, request.room ?? Number.POSITIVE_INFINITY, extras);
    try {
      await call({ ...request, model }, extras, answer);
      // The cut answer is kept and not requested again.
      if (answer.stopReason === StopReason.Length) adaptToCutAnswer(model);
      return;
    } catch (error) {
      if (!(error instanceof ModelFailure)) throw error;
      // The failure names the model with the output limit that was really sent, which adaptTo also
      // gets.
      error.model = model;
      if (!adaptTo(model, error)) throw error;
    }
  }
}

async function call(request: ModelRequest, extras: Extras, answer: AnswerSoFar): Promise<void> {
  const { model, stopped } = request;
  const languageModel = await openModel(model, extras);
  try {
    const { stream } = await languageModel.doStream(optionsFor(request, extras));
    let pauseAt = performance.now() + SLICE_MS;
    for await (const part of stream) {
      // Data that has already arrived is read without a pause, which would block everything else.
      if (performance.now() > pauseAt) {
        await nextTurn();
        // Measured after the pause, so that time spent on other work doesn't shorten the next
        // slice.
        pauseAt = performance.now() + SLICE_MS;
      }
      if (part.type === 'error') throw partFailure(part.error, answer, model);
      // Thrown before the part is taken, so the answer records no finish for a broken stream.
      if (part.type === 'finish' && isCut(part, model)) throw cutStream(answer);
      answer.take(part);
    }
  } catch (error) {
    // A stop can show up as any kind of error. Without this line it would become a ModelFailure,
    // and callModel might send the request again.
    stopped.throwIfAborted();
    const failure = toFailure(error, model);
    // If the connection fails after content has arrived, the stream counts as broken. Before that,
    // the failure keeps its own description.
    throw failure.reason === FailoverReason.Network && answer.content.length ? brokenStream() : failure;
  }
  // A stream can also end quietly after a stop, and would then look like a cut one below.
  stopped.throwIfAborted();
  const { finish } = answer;
  // An undefined finish means that the stream ended without its closing part.
  if (finish === undefined || finish === 'error') throw cutStream(answer);
  if (finish === 'content-filter') {
    throw new ModelFailure('The provider refused to answer: content filter', FailoverReason.ContentFilter);
  }
}

function optionsFor(
  { model, prompt, tools, level, withoutCalls, stopped }: ModelRequest,
  extras: Extras,
): LanguageModelV3CallOptions {
  // Anthropic caches a request up to each mark. The last tool and the first message are marked
  // because they can stay the same while the conversation grows, the last message for the
  // conversation so far. A lone message is marked once, and an empty list of tools gets no mark.
  const marks = model.cacheMarks && extras.cacheMarks && model.api === OpenClawApi.AnthropicMessages;
  const functions = tools.map(
    ({ name, description, parameters }): LanguageModelV3FunctionTool => ({
      type: 'function',
      name,
      description,
      inputSchema: parameters,
    }),
  );
  const shown = extras.thoughts === 'never' ? prompt.map(withoutThoughts) : prompt;
  return {
    ...callOptions(model, level, extras, prompt),
    prompt: marks ? shown.map((part, at) => (at === 0 || at === shown.length - 1 ? marked(part) : part)) : shown,
    tools: marks ? functions.map((tool, at) => (at === functions.length - 1 ? marked(tool) : tool)) : functions,
    ...(withoutCalls && { toolChoice: { type: 'none' } }),
    abortSignal: stopped,
  };
}

const withoutThoughts = (message: LanguageModelV3Message): LanguageModelV3Message =>
  message.role === 'assistant'
    ? { ...message, content: message.content.filter(part => part.type !== 'reasoning') }
    : message;

/**
 * Returns a copy, because the prompt belongs to the request and is used again in the next round.
 */
const marked = <Part extends object>(part: Part): Part => ({
  ...part,
  providerOptions: { anthropic: { cacheControl: { type: 'ephemeral' } } },
});

function toFailure(error: unknown, model: Model): ModelFailure {
  if (error instanceof ModelFailure) return error;
  // A ModelFailure can arrive wrapped in another error. Its reason is more exact than what could
  // be derived from the wrapper.
  const cause = (error as { cause?: unknown }).cause;
  if (cause instanceof ModelFailure) return cause;
  const { message, responseBody } = error as { message?: string; responseBody?: unknown };
  // If the message also occurs in the body, the provider wrote it. It is escaped as in JSON before
  // the search, without the outer quotes, so that a message with quotes or line breaks is found as
  // well.
  if (typeof responseBody === 'string') {
    // Errors of the provider and unreadable frames both arrive here.
    const isOwn = responseBody.includes(JSON.stringify(message).slice(1, -1));
    return isOwn ? errorInAnswer(parseJson(responseBody)) : brokenStream();
  }
  return connectionFailure(error, idleSecondsOf(model));
}

/**
 * Tells an answer that broke off from one that never began.
 */
const cutStream = ({ content }: AnswerSoFar) => (content.length ? brokenStream() : emptyStream());

/**
 * Some provider packages report a broken stream as a complete answer. Only the provider's reason for the end is
 * missing.
 */
function isCut({ finishReason }: Extract<LanguageModelV3StreamPart, { type: 'finish' }>, { api }: Model): boolean {
  // With this API the end is certain, and some endpoints give no reason.
  if (api === OpenClawApi.AnthropicMessages) return false;
  // Both must hold: if the provider gave a raw reason that is merely unknown here, the answer
  // counts as complete.
  return finishReason.unified === 'other' && finishReason.raw === undefined;
}

/** The provider packages report broken frames and provider errors as parts of the stream. */
function partFailure(error: unknown, answer: AnswerSoFar, model: Model): ModelFailure {
  // Object turns null and undefined into an empty object, so reading the fields cannot throw.
  const { name, value, data } = Object(error) as { name?: string; value?: unknown; data?: unknown };
  // Checked before the name, because a frame that fails validation may be the provider's own error
  // report, which says more than a broken stream.
  if (isRecord(value) && value.error) return errorInAnswer(value);
  if (/JSONParseError|TypeValidationError/.test(name ?? '')) return brokenStream();
  if (/InvalidResponseData/.test(name ?? '')) return cutStream(answer);
  return error instanceof Error ? toFailure(error, model) : errorInAnswer(data ?? error);
}
