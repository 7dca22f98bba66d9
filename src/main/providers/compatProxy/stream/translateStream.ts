import type { ReadableStream } from 'node:stream/web';
import { isRecord, parseJson } from '@shared/json';
import { createParser, type EventSourceMessage } from 'eventsource-parser';
import type { ToolCallExtras } from '../ToolCallExtras';
import { extractStreamErrorMessage } from '../upstreamErrors';
import { UpstreamFailure } from '../upstreamFailure';
import { MessageStream } from './MessageStream';
import { ResponsesStream } from './ResponsesStream';

export type UpstreamApiType = 'chat_completions' | 'responses';

/**
 * Translates a provider's event stream into the events of a message, as it arrives. Throws if the provider reports an
 * error, or if the stream ends before the answer is complete.
 */
export async function* translateStream(
  body: ReadableStream<Uint8Array>,
  apiType: UpstreamApiType,
  extras: ToolCallExtras,
): AsyncGenerator<string> {
  const message = new MessageStream(extras);
  const responses = apiType === 'responses' ? new ResponsesStream(message) : undefined;
  let isDone = false;
  try {
    for await (const { event = '', data } of readEvents(body)) {
      isDone = data === '[DONE]';
      if (isDone) break;
      const error = extractStreamErrorMessage(event, data);
      if (error) throw new UpstreamFailure(error);
      const payload = parseJson(data);
      if (!isRecord(payload)) continue;
      if (responses) responses.processResponsesStreamEvent(event, payload);
      else message.processOpenAIChunk(payload);
      const events = message.takeEvents();
      if (events) yield events;
    }
  } catch (error) {
    // The connection can break after the last event that matters.
    if (error instanceof UpstreamFailure || !message.hasFinished) throw error;
  }
  if (!isDone && !message.hasFinished) throw new Error('The upstream stream ended before the answer was complete');
  if (!message.finish()) console.warn('[CoworkProxy] Stream: flushDone called but no message_start was emitted');
  yield message.takeEvents();
}

async function* readEvents(body: ReadableStream<Uint8Array>): AsyncGenerator<EventSourceMessage> {
  let events: EventSourceMessage[] = [];
  const parser = createParser({ onEvent: event => void events.push(event) });
  const decoder = new TextDecoder();
  for await (const chunk of body) {
    parser.feed(decoder.decode(chunk, { stream: true }));
    yield* events;
    events = [];
  }
}
