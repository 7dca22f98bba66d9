import { appendFileSync, readFileSync, truncateSync } from 'node:fs';
import { isRecord, parseJson } from '@shared/json';
import {
  COMPACTION_NOTICE,
  type CompactionCheckpoint,
  TRANSCRIPT_VERSION,
  type TranscriptLine,
  type TranscriptMessage,
} from '@shared/runtime';
import { isMissing, PRIVATE_FILE, replaceFile, writeFailure } from './files';
import {
  failedResult,
  isHidden,
  openCalls,
  publicMessage,
  type StoredMessage,
  textBlock,
  toolCallsOf,
} from './message';

type Compaction = { type: 'compaction' } & CompactionCheckpoint;
type Item = { type: 'message'; message: StoredMessage } | Compaction;

export interface TranscriptHead {
  sessionId: string;
  sessionKey: string;
  createdAt: number;
  /** System instructions from messages that have been compacted. */
  instructions?: string;
}

const INTERRUPTED = 'The agent was ended before this call had finished. Whether it had an effect is not known.';

/** A conversation, in memory and on disk. A message counts once its line is written. */
export class Transcript {
  private callIds?: Set<string>;

  private constructor(
    readonly path: string,
    private head: TranscriptHead,
    private items: Item[],
    private size: number,
  ) {}

  static create(path: string, head: TranscriptHead): Transcript {
    const text = headLine(head);
    replaceFile(path, text);
    return new Transcript(path, head, [], Buffer.byteLength(text));
  }

  /** Opens an idle conversation and repairs what an ended gateway left incomplete. */
  static open(path: string, head: TranscriptHead): Transcript {
    let bytes: Buffer;
    try {
      bytes = readFileSync(path);
    } catch (error) {
      if (isMissing(error)) return Transcript.create(path, head);
      throw error;
    }
    const whole = bytes.lastIndexOf(10) + 1;
    if (whole < bytes.length) truncateSync(path, whole);
    if (whole === 0) return Transcript.create(path, head);

    const items: Item[] = [];
    const unanswered = new Set<string>();
    let storedHead = head;
    for (const line of bytes.toString('utf8', 0, whole).split('\n')) {
      const parsed = parseJson(line);
      if (!isRecord(parsed)) continue;
      if (parsed.type === 'message' && isRecord(parsed.message)) {
        const message = parsed.message as unknown as StoredMessage;
        // After a crash and quick restart, both the old and the new gateway may have written a result. Keep only one.
        if (message.role === 'toolResult' && !unanswered.delete(message.toolCallId)) continue;
        for (const call of toolCallsOf(message)) unanswered.add(call.id);
        items.push({ type: 'message', message });
      } else if (parsed.type === 'compaction') items.push(parsed as unknown as Compaction);
      else if (parsed.type === 'session') storedHead = parsed as unknown as TranscriptHead;
    }
    const transcript = new Transcript(path, storedHead, items, whole);
    transcript.closeCalls(INTERRUPTED);
    return transcript;
  }

  get bytes(): number {
    return this.size;
  }

  get instructions(): string | undefined {
    return this.head.instructions;
  }

  get checkpoints(): CompactionCheckpoint[] {
    return this.items.filter(isCompaction).map(({ type, ...checkpoint }) => checkpoint);
  }

  /** Returns the result of the latest compaction, followed by everything since. */
  get messages(): StoredMessage[] {
    const from = this.items.findLastIndex(isCompaction) + 1;
    return this.items.slice(from).map(item => (item as Extract<Item, { type: 'message' }>).message);
  }

  /** Returns the latest messages as clients see them, oldest first. */
  history(limit: number): TranscriptMessage[] {
    const latest: TranscriptMessage[] = [];
    for (let at = this.items.length - 1; at >= 0 && latest.length < limit; at--) {
      const item = this.items[at]!;
      if (item.type === 'compaction') {
        latest.push({ role: 'system', content: [textBlock(COMPACTION_NOTICE)], timestamp: item.createdAt });
      } else if (!isHidden(item.message)) latest.push(publicMessage(item.message));
    }
    return latest.reverse();
  }

  /** Some providers restart their ids with every answer. */
  hasCall(id: string): boolean {
    this.callIds ??= new Set(this.messages.flatMap(toolCallsOf).map(call => call.id));
    return this.callIds.has(id);
  }

  append(message: StoredMessage): void {
    const line = messageLine(message);
    try {
      appendFileSync(this.path, line, { mode: PRIVATE_FILE });
    } catch (error) {
      // With a full disk, only half of the line may have been written.
      truncateSync(this.path, this.size);
      throw writeFailure(error);
    }
    this.size += Buffer.byteLength(line);
    this.items.push({ type: 'message', message });
    for (const call of toolCallsOf(message)) this.callIds?.add(call.id);
  }

  /** Adds results for open calls, because providers refuse conversations without them. */
  closeCalls(reason: string): void {
    for (const call of openCalls(this.messages)) this.append(failedResult(call, reason));
  }

  /** Replaces everything before `kept` by a summary. */
  compact(checkpoint: CompactionCheckpoint, kept: StoredMessage[], instructions: string | undefined): void {
    const items: Item[] = [
      ...this.items.filter(isCompaction),
      { type: 'compaction', ...checkpoint },
      ...kept.map(message => ({ type: 'message' as const, message })),
    ];
    const head = { ...this.head, instructions };
    const text = headLine(head) + items.map(itemLine).join('');
    replaceFile(this.path, text);
    this.head = head;
    this.items = items;
    this.size = Buffer.byteLength(text);
  }
}

const isCompaction = (item: Item): item is Compaction => item.type === 'compaction';

const line = (record: TranscriptLine | ({ type: 'session' } & TranscriptHead)) => `${JSON.stringify(record)}\n`;

const headLine = ({ sessionId, sessionKey, createdAt, instructions }: TranscriptHead) =>
  line({
    type: 'session',
    version: TRANSCRIPT_VERSION,
    sessionId,
    sessionKey,
    createdAt,
    instructions,
  } as TranscriptLine);

const messageLine = (message: StoredMessage) =>
  line({
    type: 'message',
    timestamp: new Date(message.timestamp).toISOString(),
    message: message as TranscriptMessage,
  });

const itemLine = (item: Item) => (item.type === 'message' ? messageLine(item.message) : line(item));
