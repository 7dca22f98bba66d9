import type { LanguageModelV3, LanguageModelV3CallOptions } from '@ai-sdk/provider';
import {
  buildAnthropicMessagesUrl,
  buildOpenAIChatCompletionsURL,
  normalizeGeminiBaseUrl,
} from '@shared/providers/modelUrls';
import type { ModelThinkingLevel } from '@shared/providers/thinkingProfiles';
import { OpenClawApi, type OpenClawProviderConfig, type OpenClawTransportApi } from '@shared/runtime';
import type { Model } from './catalog';
import { type Extras, SMALL_OUTPUT_TOKENS } from './extras';
import { modelFetch } from './http';
import { withSignIn } from './signIn';
import { reasoningEffort, thinkingBudget, thinkingEffort, thinksAdaptively } from './thinking';

interface Settings {
  baseURL: string;
  apiKey: string;
  headers?: Record<string, string>;
  fetch: typeof fetch;
}

type CallOptions = Pick<LanguageModelV3CallOptions, 'maxOutputTokens' | 'providerOptions'>;
type Prompt = LanguageModelV3CallOptions['prompt'];

/** The differences between the kinds of API. */
interface Dialect {
  baseURL(url: string): string;
  open(model: Model, settings: Settings, extras: Extras): Promise<LanguageModelV3>;
  options(model: Model, level: ModelThinkingLevel, extras: Extras, prompt: Prompt): CallOptions;
  /** Changes to the request that the package has no option for. */
  edits?(model: Model, extras: Extras): Edit[];
}

type Edit = (body: Record<string, any>) => Record<string, any>;

const withoutEnd = (url: string, end: string) => url.slice(0, -end.length);
const openaiBase = (url: string) => withoutEnd(buildOpenAIChatCompletionsURL(url), '/chat/completions');
const DEFAULT_MAX_TOKENS = 32_000;
const LEAST_OUTPUT_TOKENS = 1_024;

/** Lowers the output limit to what fits into the context window, which counts the answer too. */
export function withOutputLimit(model: Model, room: number, extras: Extras): Model {
  const { api, entry } = model;
  const own = entry.maxTokens ?? (api === OpenClawApi.AnthropicMessages ? DEFAULT_MAX_TOKENS : undefined);
  if (own === undefined) return model;
  const allowed = extras.smallOutput ? SMALL_OUTPUT_TOKENS : own;
  return { ...model, entry: { ...entry, maxTokens: Math.min(own, allowed, Math.max(room, LEAST_OUTPUT_TOKENS)) } };
}

/** Thinking tokens are part of the output limit. */
function splitOutput(model: Model, level: ModelThinkingLevel): { budget: number; rest: number } {
  const maxTokens = model.entry.maxTokens ?? DEFAULT_MAX_TOKENS;
  const budget = thinkingBudget(level, maxTokens);
  return { budget, rest: maxTokens - budget };
}

const dialects: Record<OpenClawTransportApi, Dialect> = {
  [OpenClawApi.OpenAICompletions]: {
    baseURL: openaiBase,
    async open(model, settings, extras) {
      const { createOpenAICompatible } = await import('@ai-sdk/openai-compatible');
      const includeUsage = extras.streamOptions && model.entry.compat?.supportsUsageInStreaming !== false;
      const form = { name: 'openaiCompatible', includeUsage, fetch: withFinishReason(settings.fetch) };
      return createOpenAICompatible({ ...settings, ...form }).chatModel(model.id);
    },
    options: (model, level) => {
      const effort = reasoningEffort(model, level);
      return {
        maxOutputTokens: model.entry.maxTokens,
        ...(effort && { providerOptions: { openaiCompatible: { reasoningEffort: effort } } }),
      };
    },
    edits: completionEdits,
  },
  [OpenClawApi.OpenAIResponses]: {
    baseURL: openaiBase,
    open: openResponses,
    options: (model, level) => ({
      maxOutputTokens: model.entry.maxTokens,
      providerOptions: {
        // Every endpoint accepts "system". "developer" only works with one provider.
        openai: { store: false, systemMessageMode: 'system', ...responsesReasoning(model, level) },
      },
    }),
  },
  [OpenClawApi.OpenAIChatGPTResponses]: {
    baseURL: url => url.replace(/\/+$/, ''),
    open: openResponses,
    // The endpoint refuses an output limit and system messages, and requires instructions.
    options: (model, level, _extras, [system]) => ({
      providerOptions: {
        openai: {
          store: false,
          systemMessageMode: 'remove',
          instructions: system?.role === 'system' ? system.content : 'Do what the message asks for.',
          ...responsesReasoning(model, level),
        },
      },
    }),
  },
  [OpenClawApi.AnthropicMessages]: {
    baseURL: url => withoutEnd(buildAnthropicMessagesUrl(url), '/messages'),
    async open(model, settings) {
      const { createAnthropic } = await import('@ai-sdk/anthropic');
      return createAnthropic(settings).messages(model.id);
    },
    options: (model, level, extras) => {
      const { budget, rest } = splitOutput(model, level);
      const adaptive = level === 'adaptive' ? thinksAdaptively(model.id) : !extras.thinkingBudget;
      if (budget && adaptive) {
        const thinking = { type: 'adaptive', display: 'summarized' };
        const effort = thinkingEffort(level);
        return {
          maxOutputTokens: budget + rest,
          providerOptions: { anthropic: { toolStreaming: false, thinking, ...(effort && { effort }) } },
        };
      }
      const thinking = budget ? { thinking: { type: 'enabled', budgetTokens: budget } } : {};
      return { maxOutputTokens: rest, providerOptions: { anthropic: { toolStreaming: false, ...thinking } } };
    },
  },
  [OpenClawApi.GoogleGenerativeAI]: {
    baseURL: normalizeGeminiBaseUrl,
    async open(model, settings) {
      const { createGoogleGenerativeAI } = await import('@ai-sdk/google');
      return createGoogleGenerativeAI(settings).languageModel(model.id);
    },
    options: (model, level) => {
      const budget = thinkingBudget(level, model.entry.maxTokens ?? DEFAULT_MAX_TOKENS);
      const thinkingConfig = { thinkingBudget: budget, includeThoughts: true };
      return {
        maxOutputTokens: model.entry.maxTokens,
        providerOptions: { google: budget ? { thinkingConfig } : {} },
      };
    },
  },
};

async function openResponses(model: Model, settings: Settings): Promise<LanguageModelV3> {
  const { createOpenAI } = await import('@ai-sdk/openai');
  return createOpenAI(settings).responses(model.id);
}

function responsesReasoning(model: Model, level: ModelThinkingLevel) {
  const effort = reasoningEffort(model, level);
  if (!effort) return {};
  return {
    forceReasoning: true,
    reasoningEffort: effort,
    reasoningSummary: 'auto',
    include: ['reasoning.encrypted_content'],
  };
}

const DEFAULT_IDLE_SECONDS = 300;

/** A call is cancelled after this long without data. */
export const idleSecondsOf = ({ endpoint }: Model) => endpoint.timeoutSeconds || DEFAULT_IDLE_SECONDS;

const opened = new WeakMap<OpenClawProviderConfig, Map<string, LanguageModelV3>>();

/** Created once per configuration, because the packages rebuild their schemas for every model object. */
export async function openModel(model: Model, extras: Extras): Promise<LanguageModelV3> {
  const forms = opened.get(model.endpoint) ?? new Map<string, LanguageModelV3>();
  opened.set(model.endpoint, forms);
  const key = `${model.id} ${JSON.stringify(extras)}`;
  const known = forms.get(key) ?? (await makeModel(model, extras));
  forms.set(key, known);
  return known;
}

async function makeModel(model: Model, extras: Extras): Promise<LanguageModelV3> {
  const { provider, endpoint, params } = model;
  const dialect = dialects[model.api];
  const edits = dialect.edits?.(model, extras) ?? [];
  if (Object.keys(params).length > 0) edits.push(body => ({ ...body, ...params }));
  const send = modelFetch({
    envProxy: endpoint.request?.proxy?.mode === 'env-proxy',
    idleSeconds: idleSecondsOf(model),
    edit: edits.length ? body => edits.reduce((edited, edit) => edit(edited), body) : undefined,
  });
  return dialect.open(
    model,
    {
      baseURL: dialect.baseURL(endpoint.baseUrl),
      // Without a value, the packages would look for a key in the environment.
      apiKey: endpoint.apiKey || 'none',
      headers: endpoint.headers,
      fetch: withSignIn(provider, endpoint, send),
    },
    extras,
  );
}

export function callOptions(model: Model, level: ModelThinkingLevel, extras: Extras, prompt: Prompt): CallOptions {
  const options = dialects[model.api].options(model, extras.reasoning ? level : 'off', extras, prompt);
  return extras.outputLimit ? options : { ...options, maxOutputTokens: undefined };
}

function completionEdits({ entry, cacheMarks }: Model, extras: Extras): Edit[] {
  const edits: Edit[] = [];
  const { maxTokensField = 'max_tokens', requiresStringContent } = entry.compat ?? {};
  if (maxTokensField !== 'max_tokens') {
    edits.push(({ max_tokens, ...body }) => ({ ...body, [maxTokensField]: max_tokens }));
  }
  if (requiresStringContent) edits.push(body => ({ ...body, messages: body.messages.map(withStringContent) }));
  if (extras.thoughts === 'always') edits.push(body => ({ ...body, messages: body.messages.map(withThoughts) }));
  if (cacheMarks && extras.cacheMarks) edits.push(markForCache);
  return edits;
}

/**
 * Some endpoints mark the end of an answer without giving a reason. The package ignores that mark, and then the answer
 * looks as if it had been cut off.
 */
function withFinishReason(send: typeof fetch): typeof fetch {
  return async (...request) => {
    const answer = await send(...request);
    let latest = '';
    let hasReason = false;
    const watch = new TransformStream<Uint8Array>({
      transform(chunk, controller) {
        controller.enqueue(chunk);
        latest = latest.slice(-40) + Buffer.from(chunk).toString('latin1');
        hasReason ||= /"finish_reason":\s*"/.test(latest);
      },
      flush(controller) {
        if (!hasReason && /\[DONE\]\s*$/.test(latest)) controller.enqueue(Buffer.from(STOPPED));
      },
    });
    return { ...answer, body: answer.body!.pipeThrough(watch) };
  };
}

const STOPPED = '\n\ndata: {"choices":[{"index":0,"delta":{},"finish_reason":"stop"}]}\n\n';

function withStringContent(message: any): any {
  const parts = message.content;
  if (!Array.isArray(parts) || parts.some(part => part.type !== 'text')) return message;
  return { ...message, content: parts.map(part => part.text).join('\n') };
}

/** Some models require a thought in every earlier answer, even in those of other models. A blank one is enough. */
const withThoughts = (message: any): any =>
  message.role === 'assistant' ? { reasoning_content: ' ', ...message } : message;

const CACHE_MARK = { cache_control: { type: 'ephemeral' } };

/** Marks the system text, the last tool and the last message. The provider caches everything before a mark. */
function markForCache({ messages, tools, ...body }: Record<string, any>): Record<string, any> {
  const marked = (message: any) => {
    const parts = typeof message.content === 'string' ? [{ type: 'text', text: message.content }] : message.content;
    if (!parts?.length) return message;
    return { ...message, content: [...parts.slice(0, -1), { ...parts.at(-1), ...CACHE_MARK }] };
  };
  return {
    ...body,
    messages: messages.map((message: any, at: number) =>
      message.role === 'system' || at === messages.length - 1 ? marked(message) : message,
    ),
    ...(tools?.length && { tools: [...tools.slice(0, -1), { ...tools.at(-1), ...CACHE_MARK }] }),
  };
}
