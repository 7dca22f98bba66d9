/*
 * Turns events of the Responses API into input for a MessageStream, which writes the events for
 * the client. Text goes there at once as chunks of chat completions, whereas the arguments of a
 * function call are gathered here and handed over in one piece. The known calls are kept for the
 * whole stream, so that later events can add to them. The finished response comes last: it
 * supplies what hasn't been sent yet and then gives the reason for the end.
 */
import { isRecord, recordOf } from '@shared/json';
import { normalizeToolCallExtraContent } from '../convert/extraContent';
import { type Fields, normalizeFunctionArguments, toArray, toText } from '../convert/fields';
import {
  convertResponsesToOpenAIResponse,
  detectResponsesFinishReason,
  resolveResponsesObject,
  usageOfResponse,
} from '../convert/responsesToChat';
import { extractErrorMessageFromObject } from '../upstreamErrors';
import { UpstreamFailure } from '../upstreamFailure';
import { type MessageStream, newToolCall, type StreamedToolCall } from './MessageStream';

/**
 * What is known about one call across its events. Its ids start empty and are filled in as events
 * bring them. MessageStream recognises an open block by the identity of "streamed", so that object
 * has to be updated and never replaced.
 */
interface FunctionCall {
  outputIndex: number;
  callId: string;
  itemId: string;
  argumentsBuffer: string;
  /** Whether the complete arguments were sent. */
  emitted: boolean;
  /**
   * Whether MessageStream has been given this call at all, with or without arguments.
   */
  metadataEmitted: boolean;
  streamed: StreamedToolCall;
}

/**
 * Zero counts as found, which matters for the first output index.
 */
const numberOf = (...values: unknown[]) => values.find(value => typeof value === 'number') as number | undefined;
/**
 * Empty strings are passed over, so an empty id at the top doesn't hide the one in the item.
 */
const textOf = (...values: unknown[]) => values.map(toText).find(Boolean) ?? '';

/** Translates the events of the Responses API, and puts together what they say about each function call. */
export class ResponsesStream {
  private readonly functionCalls: FunctionCall[] = [];
  /**
   * One more than the highest index so far, for a call that comes without an index. After a call
   * at 2 it is 3.
   */
  private nextToolIndex = 0;
  /**
   * Whether text or a call has been passed on, in which case the text of the finished response
   * would be a repetition.
   */
  private hasAnyDelta = false;

  constructor(private readonly message: MessageStream) {}

  processResponsesStreamEvent(event: string, payload: Fields): void {
    const { response, item } = payload;
    if (isRecord(response)) this.message.ensureMessageStart(response);
    // The payload's own type is used if the event has no name. Events of other types are ignored.
    switch (event || payload.type) {
      case 'response.output_text.delta':
      case 'response.output.delta':
        this.emitText('content', payload);
        break;
      case 'response.reasoning_summary_text.delta':
      case 'response.reasoning.delta':
        this.emitText('reasoning', payload);
        break;
      case 'response.output_item.added':
        if (isFunctionCall(item)) this.emitMetadataOnce(this.register(payload, item), payload);
        break;
      case 'response.output_item.done':
        if (isFunctionCall(item)) this.takeWholeCall(this.register(payload, item), payload, item);
        break;
      case 'response.function_call_arguments.delta':
        // The pieces are only collected, because the complete arguments may still come and then
        // take precedence over them.
        this.register(payload).argumentsBuffer += toText(payload.delta);
        break;
      case 'response.function_call_arguments.done':
        this.emitArgumentsOnce(this.register(payload), payload, toText(payload.arguments));
        break;
      case 'response.completed':
      case 'response.incomplete':
        this.finishResponse(resolveResponsesObject(payload));
        break;
      case 'response.failed':
        // Throwing skips finishResponse, so a failed response isn't given a regular reason for its
        // end.
        throw new UpstreamFailure(failureOfResponse(resolveResponsesObject(payload)));
    }
  }

  private emitText(field: 'content' | 'reasoning', { delta, response_id, model }: Fields): void {
    // An empty delta must not count as text, or the fallback would be skipped for a response that
    // has its text only at the end.
    if (!toText(delta)) return;
    this.hasAnyDelta = true;
    const choices = [{ delta: { [field]: delta } }];
    this.message.processOpenAIChunk({ id: toText(response_id), model: toText(model), choices });
  }

  private takeWholeCall(call: FunctionCall, payload: Fields, item: Fields): void {
    this.emitMetadataOnce(call, payload);
    const input = normalizeFunctionArguments(item.arguments);
    // Without arguments the call isn't marked as emitted, so a later event can still deliver them.
    if (input) this.emitArgumentsOnce(call, payload, input);
  }

  /** Finds the call that an event belongs to. Not every event has all of its ids. */
  private register(payload: Fields, item: Fields = {}): FunctionCall {
    const callId = textOf(payload.call_id, item.call_id);
    const itemId = textOf(payload.item_id, item.id);
    const outputIndex = numberOf(payload.output_index, item.output_index);
    const calls = this.functionCalls;
    // The call id is tried first, then the item id, then the index. A delta with only an item id
    // thus finds the call that was added with both ids. Empty ids are excluded, since they would
    // match any call whose id isn't known yet. If nothing matches, a new call is added.
    const call =
      calls.find(known => callId && known.callId === callId) ??
      calls.find(known => itemId && known.itemId === itemId) ??
      calls.find(known => known.outputIndex === outputIndex) ??
      this.add(outputIndex ?? this.nextToolIndex);
    call.outputIndex = outputIndex ?? call.outputIndex;
    this.nextToolIndex = Math.max(this.nextToolIndex, call.outputIndex + 1);
    call.callId = callId || call.callId;
    call.itemId = itemId || call.itemId;
    const { streamed } = call;
    // The item id only stands in while no call id is known, and gives way once one arrives.
    streamed.id = call.callId || call.itemId || streamed.id;
    streamed.name = textOf(payload.name, item.name) || streamed.name;
    streamed.extraContent = normalizeToolCallExtraContent(item) ?? streamed.extraContent;
    return call;
  }

  private add(outputIndex: number): FunctionCall {
    const call = {
      outputIndex,
      callId: '',
      itemId: '',
      argumentsBuffer: '',
      emitted: false,
      metadataEmitted: false,
      streamed: newToolCall(outputIndex),
    };
    this.functionCalls.push(call);
    return call;
  }

  /** Opens the block of a call as soon as its name is known. */
  private emitMetadataOnce(call: FunctionCall, payload: Fields): void {
    if (!call.metadataEmitted && call.streamed.name) this.emitCall(call, payload, '');
  }

  private emitArgumentsOnce(call: FunctionCall, payload: Fields, input: string): void {
    if (call.emitted) return;
    call.emitted = true;
    // Complete arguments win over the collected pieces. A call with neither gets "{}", which is
    // valid JSON and lets MessageStream treat it as complete, so that it doesn't hold back the
    // next call.
    this.emitCall(call, payload, input || call.argumentsBuffer || '{}');
  }

  private emitCall(call: FunctionCall, { response_id, model }: Fields, input: string): void {
    call.metadataEmitted = true;
    this.hasAnyDelta = true;
    // Empty texts become undefined because ensureMessageStart fills in its defaults only for
    // missing values, not for empty strings.
    this.message.ensureMessageStart({ id: toText(response_id) || undefined, model: toText(model) || undefined });
    this.message.addToolCall(call.streamed, input);
  }

  private finishResponse(response: Fields): void {
    const { id, model, output } = response;
    // This has to come before the calls, as sending one sets hasAnyDelta and the text would then
    // be lost.
    if (!this.hasAnyDelta) this.emitFallbackContent(response);
    toArray(output).forEach((item, position) => {
      if (!isFunctionCall(item)) return;
      // An item without an index gets its position in the output, so the second one is looked up
      // under 1.
      const payload = { response_id: id, model, output_index: numberOf(item.output_index, position) };
      // Calls that were streamed are found again here, and their flags keep them from being sent
      // twice. Others are opened and sent in full.
      const call = this.register(payload, item);
      this.emitMetadataOnce(call, payload);
      this.emitArgumentsOnce(call, payload, normalizeFunctionArguments(item.arguments));
    });
    // Some providers leave out here what they have streamed.
    const finishReason = this.functionCalls.length ? 'tool_calls' : detectResponsesFinishReason(response);
    const choices = [{ delta: {}, finish_reason: finishReason }];
    // The delta is empty, but the reason makes MessageStream send the calls that still wait, close
    // the open block and report the usage.
    this.message.processOpenAIChunk({ id, model, choices, usage: usageOfResponse(response) });
  }

  /** For providers that only send the finished response. Its function calls follow in any case. */
  private emitFallbackContent(response: Fields): void {
    const { id, model, choices } = convertResponsesToOpenAIResponse(response);
    const { reasoning_content, content } = recordOf(recordOf(toArray(choices)[0]).message);
    // The content can be one string or a list of parts, each with its own text.
    const parts = typeof content === 'string' ? [content] : toArray(content).map(part => toText(recordOf(part).text));
    // Reasoning goes first, so that its block precedes the text. Empty entries do no harm, since
    // MessageStream opens no block for them.
    const deltas = [{ reasoning: toText(reasoning_content) }, ...parts.map(text => ({ content: text }))];
    for (const delta of deltas) this.message.processOpenAIChunk({ id, model, choices: [{ delta }] });
  }
}

const isFunctionCall = (item: unknown): item is Fields => isRecord(item) && item.type === 'function_call';

/** Returns the provider's words about a response that failed. */
export const failureOfResponse = ({ error }: Fields): string =>
  extractErrorMessageFromObject({ error }) ?? 'Upstream API request failed';
