/*
 * Keeps the extra content of tool calls from answers and puts it back into later requests that
 * come without it. An answer has to be cached before the request that repeats its calls is
 * hydrated, and the id of the call links the two. Both sides read a call through the same
 * normalizer, so they agree on what counts as extra content.
 */
import { isRecord, recordOf } from '@shared/json';
import { GEMINI_FALLBACK_THOUGHT_SIGNATURE } from '@shared/providers/thoughtSignature';
import { googleSignature, normalizeToolCallExtraContent } from './convert/extraContent';
import { type Fields, toArray, toText } from './convert/fields';
import { isGeminiProvider } from './shape/tools';

const MAX_TOOL_CALL_EXTRA_CONTENT_CACHE = 1_000;

/** Remembers what providers add to their tool calls, for clients that don't send it back. */
export class ToolCallExtras {
  /**
   * Map keeps insertion order, so its first key is the one to evict.
   */
  private readonly toolCallExtraContentById = new Map<string, unknown>();

  constructor(private readonly limit = MAX_TOOL_CALL_EXTRA_CONTENT_CACHE) {}

  cacheToolCallExtraContent(toolCallId: string, extraContent: unknown): void {
    if (!toolCallId || extraContent === undefined) return;
    const known = this.toolCallExtraContentById;
    // A repeated id gets the new value but keeps its old place in the order.
    known.set(toolCallId, extraContent);
    // One call adds at most one entry, so deleting one is enough to return to the limit.
    if (known.size > this.limit) known.delete(known.keys().next().value!);
  }

  cacheToolCallExtraContentFromOpenAIResponse(body: unknown): void {
    const { message } = recordOf(toArray(recordOf(body).choices)[0]);
    for (const call of toArray(recordOf(message).tool_calls).filter(isRecord)) {
      this.cacheToolCallExtraContent(toText(call.id), normalizeToolCallExtraContent(call));
    }
  }

  /** Adds what is missing to the tool calls of a request. */
  hydrateOpenAIRequestToolCalls(request: Fields, provider: string | undefined, baseURL: string): void {
    // The fallback goes to Gemini providers only; for others an unknown call stays as it is.
    const fallback = isGeminiProvider(provider, baseURL) ? GEMINI_FALLBACK_THOUGHT_SIGNATURE : undefined;
    const calls = toArray(request.messages).flatMap(message => toArray(recordOf(message).tool_calls));
    for (const call of calls.filter(isRecord)) {
      // Content the client did send wins over the cache.
      if (normalizeToolCallExtraContent(call) !== undefined) continue;
      const known = this.toolCallExtraContentById.get(toText(call.id));
      // This changes the call inside the caller's request, not a copy.
      if (known !== undefined) call.extra_content = known;
      else if (fallback) call.extra_content = googleSignature(fallback);
    }
  }
}
