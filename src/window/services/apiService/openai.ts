/*
 * Builds the request for OpenAI's two formats, Responses and Chat Completions, and reads their
 * streams. `askOpenAI` picks the format by provider. Both kinds of request bring their own `take`,
 * which the caller runs on the events of the stream in order, as it appends to the same growing
 * answer. Failures reported inside the stream become an `ApiError`.
 */
import { isRecord, recordOf } from '@shared/json';
import { ProviderName } from '@shared/providers';
import { COPILOT_API_HEADERS } from '@shared/providers/copilotHeaders';
import { buildOpenAIResponsesURL } from '@shared/providers/modelUrls';
import {
  buildOpenAICompatibleChatCompletionsUrl,
  shouldUseOpenAIResponsesForProvider,
} from '@window/services/providers/requestUrls';
import { formatContent, mergeContentWithImageHint } from './messages';
import { ApiError, type ChatMessage, type ChatQuestion, type ChatRequest } from './types';

export function askOpenAI(question: ChatQuestion, provider: string): ChatRequest {
  return shouldUseOpenAIResponsesForProvider(provider) ? askResponses(question) : askCompletions(question, provider);
}

/**
 * With an empty key the header is left out altogether instead of being sent as `Bearer` without a
 * value.
 */
const authorization = (apiKey: string): Record<string, string> => (apiKey ? { Authorization: `Bearer ${apiKey}` } : {});

function askCompletions({ messages, model, config, seesImages }: ChatQuestion, provider: string): ChatRequest {
  // Spreading `false` adds nothing, so a provider other than Copilot gets just the authorization.
  return {
    url: buildOpenAICompatibleChatCompletionsUrl(config.baseUrl, provider),
    headers: { ...authorization(config.apiKey), ...(provider === ProviderName.Copilot && COPILOT_API_HEADERS) },
    body: { model, messages: messages.flatMap(message => formatOpenAIMessage(message, seesImages)), stream: true },
    take(event, answer) {
      // Comes first because an error event has no text to add and would otherwise pass unnoticed.
      throwReported(event);
      // Only the first choice is read. An event without choices adds nothing to the answer.
      const [choice] = Array.isArray(event.choices) ? event.choices : [];
      const delta = recordOf(recordOf(choice).delta);
      if (typeof delta.content === 'string') answer.content += delta.content;
      // Providers name this field differently. The second name counts only if the first is null or
      // absent.
      const reasoning = delta.reasoning_content ?? delta.reasoning;
      if (typeof reasoning === 'string') answer.reasoning += reasoning;
    },
  };
}

function formatOpenAIMessage(message: ChatMessage, seesImages: boolean): object[] {
  const content = formatContent<object>(message, seesImages, {
    text: text => ({ type: 'text', text }),
    image: ({ dataUrl }) => (dataUrl ? { type: 'image_url', image_url: { url: dataUrl } } : undefined),
  });
  // A message with neither text nor a usable picture gives an empty list, which `flatMap` drops
  // from the request.
  return content ? [{ role: message.role, content }] : [];
}

function askResponses({ messages, model, config, seesImages }: ChatQuestion): ChatRequest {
  return {
    url: buildOpenAIResponsesURL(config.baseUrl),
    headers: authorization(config.apiKey),
    body: {
      model,
      input: messages.flatMap(message => formatOpenAIResponsesInputMessage(message, seesImages)),
      stream: true,
    },
    take(event, answer) {
      throwReported(event);
      const { type, delta } = event;
      if (type === 'response.output_text.delta') answer.content += delta;
      if (type === 'response.reasoning_summary_text.delta') answer.reasoning += delta;
      // The deltas already add up to the text, so the closing event is read only if none of them
      // brought any.
      if (type === 'response.completed' && !answer.content) answer.content = extractResponsesOutputText(event);
    },
  };
}

function formatOpenAIResponsesInputMessage(message: ChatMessage, seesImages: boolean): object[] {
  // Earlier answers go back as `output_text`. Their images are only counted in the hint, even if
  // the model sees images.
  if (message.role === 'assistant') {
    const text = mergeContentWithImageHint(message.content, message.images);
    return text.trim() ? [{ role: 'assistant', content: [{ type: 'output_text', text }] }] : [];
  }
  const toText = (text: string): object => ({ type: 'input_text', text });
  const content = formatContent(message, seesImages, {
    text: toText,
    image: ({ dataUrl }) => (dataUrl ? { type: 'input_image', image_url: dataUrl } : undefined),
  });
  // A plain text is wrapped so that `content` is a list of parts in both cases. System messages
  // that get here are sent as `user`.
  return content ? [{ role: 'user', content: typeof content === 'string' ? [toText(content)] : content }] : [];
}

/** Returns the text of a whole answer, for providers that don't stream it. */
export function extractResponsesOutputText(payload: Record<string, unknown>): string {
  const response = recordOf(payload.response);
  // An empty string counts as missing, so the search goes on to the output items.
  const whole = [payload.output_text, response.output_text].find(text => typeof text === 'string' && text);
  if (whole) return whole as string;
  const output = [response.output, payload.output].find(Array.isArray) ?? [];
  return output
    .flatMap(item => (isRecord(item) && Array.isArray(item.content) ? item.content : []))
    .map(part => (isRecord(part) && typeof part.text === 'string' ? part.text : ''))
    .join('');
}

function throwReported({ type, error, message, response }: Record<string, unknown>): void {
  // `message` is read only from an event of type `error`: `{ type: 'error', message: 'Too long' }`
  // throws "Too long". A null `error` falls through to the next source.
  const reported =
    error ?? (isRecord(response) ? response.error : undefined) ?? (type === 'error' ? message : undefined);
  if (!reported) return;
  const words = isRecord(reported) ? reported.message : reported;
  throw new ApiError(typeof words === 'string' && words ? words : 'API request failed');
}
