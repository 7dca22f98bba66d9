import { isRecord, parseJson, recordOf } from '@shared/json';
import { normalizeToolCallExtraContent, withExtraContent } from '../convert/extraContent';
import { type Fields, toArray, toText } from '../convert/fields';
import { mapStopReason } from '../convert/openAIToAnthropic';
import type { ToolCallExtras } from '../ToolCallExtras';
import { formatSSEEvent } from './formatSSEEvent';

/** A tool call as far as it has arrived. */
export interface StreamedToolCall {
  /** Used for a name if the provider sends none. */
  index: number;
  id?: string;
  name?: string;
  extraContent?: unknown;
  /** The arguments in its block. */
  sent: string;
  /** The arguments that have to wait until another call is complete. */
  waiting: string;
}

export const newToolCall = (index: number): StreamedToolCall => ({ index, sent: '', waiting: '' });

/**
 * Builds the event stream of a message from chunks of chat completions. Only one content block is open at a time, so a
 * new kind of content closes the one before.
 */
export class MessageStream {
  /** Whether the provider has given a reason for the end. */
  hasFinished = false;
  private events = '';
  private hasMessageStart = false;
  private hasMessageStop = false;
  private contentIndex = 0;
  private openBlock?: 'thinking' | 'text' | StreamedToolCall;
  private readonly toolCalls = new Map<number, StreamedToolCall>();
  private readonly waitingCalls = new Set<StreamedToolCall>();

  constructor(private readonly extras: ToolCallExtras) {}

  /** Returns the events since the last call. */
  takeEvents(): string {
    const { events } = this;
    this.events = '';
    return events;
  }

  processOpenAIChunk(chunk: Fields): void {
    this.ensureMessageStart(chunk);
    const choice = toArray(chunk.choices)[0];
    if (!isRecord(choice)) return;
    const delta = recordOf(choice.delta);
    const reasoning = delta.reasoning_content === undefined ? delta.reasoning : delta.reasoning_content;
    this.addText('thinking', toText(reasoning));
    this.addText('text', toText(delta.content));
    for (const call of toArray(delta.tool_calls)) this.takeToolCall(recordOf(call));
    const finishReason = toText(choice.finish_reason);
    if (finishReason) this.emitMessageDelta(finishReason, recordOf(chunk.usage));
  }

  ensureMessageStart({ id, model }: Fields): void {
    if (this.hasMessageStart) return;
    this.hasMessageStart = true;
    const message = {
      id: id ?? `chatcmpl-${Date.now()}`,
      type: 'message',
      role: 'assistant',
      content: [],
      model: model ?? 'unknown',
      usage: { input_tokens: 0, output_tokens: 0 },
    };
    this.emit('message_start', { message });
  }

  /** Sends a piece of a call's arguments, or keeps it while another call is incomplete. */
  addToolCall(call: StreamedToolCall, input: string): void {
    if (call.id) this.extras.cacheToolCallExtraContent(call.id, call.extraContent);
    call.waiting += input;
    const open = this.openBlock;
    if (typeof open === 'object' && open !== call && !isComplete(open)) this.waitingCalls.add(call);
    else this.sendToolCall(call);
  }

  /** Ends the message. Returns false if it never began. */
  finish(): boolean {
    if (!this.hasMessageStart) return false;
    if (this.hasMessageStop) return true;
    this.hasMessageStop = true;
    this.closeAllBlocks();
    this.emit('message_stop');
    return true;
  }

  private takeToolCall(element: Fields): void {
    const index = typeof element.index === 'number' ? element.index : 0;
    const id = toText(element.id);
    const { name, arguments: input } = recordOf(element.function);
    let call = this.toolCalls.get(index);
    // Some providers send several calls under one index.
    if (!call || (id && call.id && call.id !== id)) call = newToolCall(index);
    this.toolCalls.set(index, call);
    call.id = id || call.id;
    call.name = toText(name) || call.name;
    call.extraContent = normalizeToolCallExtraContent(element) ?? call.extraContent;
    if (toText(name) || toText(input)) this.addToolCall(call, toText(input));
  }

  private sendToolCall(call: StreamedToolCall): void {
    this.waitingCalls.delete(call);
    this.openAs(call, {
      type: 'tool_use',
      id: call.id || `tool_call_${call.index}`,
      name: call.name || 'tool',
      ...withExtraContent(call.extraContent),
    });
    if (!call.waiting) return;
    this.emitDelta({ type: 'input_json_delta', partial_json: call.waiting });
    call.sent += call.waiting;
    call.waiting = '';
  }

  private addText(type: 'thinking' | 'text', text: string): void {
    if (!text) return;
    this.openAs(type, { type, [type]: '' });
    this.emitDelta({ type: `${type}_delta`, [type]: text });
  }

  private openAs(block: NonNullable<typeof this.openBlock>, content_block: Fields): void {
    if (this.openBlock === block) return;
    this.closeCurrentBlockIfNeeded();
    this.openBlock = block;
    this.emit('content_block_start', { index: this.contentIndex, content_block });
  }

  private closeCurrentBlockIfNeeded(): void {
    if (!this.openBlock) return;
    this.openBlock = undefined;
    this.emit('content_block_stop', { index: this.contentIndex++ });
  }

  private closeAllBlocks(): void {
    for (const call of this.waitingCalls) this.sendToolCall(call);
    this.closeCurrentBlockIfNeeded();
  }

  private emitMessageDelta(finishReason: string, { prompt_tokens = 0, completion_tokens = 0 }: Fields): void {
    this.hasFinished = true;
    this.closeAllBlocks();
    this.emit('message_delta', {
      delta: { stop_reason: mapStopReason(finishReason), stop_sequence: null },
      usage: { input_tokens: prompt_tokens, output_tokens: completion_tokens },
    });
  }

  private emitDelta(delta: Fields): void {
    this.emit('content_block_delta', { index: this.contentIndex, delta });
  }

  private emit(type: string, data: Fields = {}): void {
    this.events += formatSSEEvent(type, { type, ...data });
  }
}

const isComplete = ({ sent }: StreamedToolCall) => sent.trimEnd().endsWith('}') && parseJson(sent) !== undefined;
