import { CompactionReason, FailoverReason, parseConfigSize } from '@shared/runtime';
import { ModelFailure } from '../../models/failure';
import { openCalls } from '../../sessions/message';
import { cutMiddle } from '../../tools/results';
import type { RunScene } from '../scene';
import { compact, keptByCompaction, keptTokens, overflow } from './compaction';
import { requestTokens } from './conversation';
import { sumTokens, textTokens } from './tokens';

const FULL = 0.8;
/** If two compactions in a row free less than this part, more of them won't help. */
const WORTHWHILE = 0.2;

/** Every result gets at least this much, even in a full conversation. */
const LEAST_RESULT_TOKENS = 500;

/**
 * Shortens a tool result to the space left. Otherwise several long results could be summarised before the model has
 * read any of them.
 */
export function cutToRoom(scene: RunScene, text: string): string {
  const tokens = textTokens(text);
  if (tokens <= LEAST_RESULT_TOKENS) return text;
  const { messages } = scene.transcript;
  // Leaves space for the other calls and for messages that the user may add.
  const spared = openCalls(messages).length * LEAST_RESULT_TOKENS;
  const room = scene.model.contextWindow * FULL - requestTokens(scene) - spared;
  // Without enough space, the conversation is compacted first. That leaves the latest results unchanged.
  const latest = sumTokens(messages.slice(messages.findLastIndex(({ role }) => role === 'assistant')));
  const share = Math.max(LEAST_RESULT_TOKENS, room / 2, keptTokens(scene) - latest - spared);
  if (tokens <= share) return text;
  const half = Math.floor((text.length * share) / tokens / 2);
  return `${cutMiddle(text, half, half)}\n[shortened: this conversation has little room left; ask for smaller parts]`;
}

/** Compacts the conversation when it gets too large for the model or the disk. */
export class Room {
  private idleCompactions = 0;

  constructor(private readonly scene: RunScene) {}

  async make(): Promise<void> {
    const { model, transcript, config } = this.scene;
    const maxBytes = parseConfigSize(config.agents?.defaults?.compaction?.maxActiveTranscriptBytes ?? '');
    if (requestTokens(this.scene) > model.contextWindow * FULL) await this.compact(CompactionReason.Context);
    else if (maxBytes && transcript.bytes >= maxBytes) await this.compact(CompactionReason.Transcript);
  }

  /**
   * Only the provider counts tokens exactly. If it refuses the request as too long, this compacts the conversation and
   * tries once more.
   */
  async askAgainWhenFull<Result>(ask: () => Promise<Result>): Promise<Result> {
    try {
      return await ask();
    } catch (error) {
      if (!(error instanceof ModelFailure) || error.reason !== FailoverReason.ContextOverflow) throw error;
      if (!(await this.compact(CompactionReason.Overflow))) throw error;
      return await ask();
    }
  }

  private async compact(reason: CompactionReason): Promise<boolean> {
    const { scene } = this;
    const kept = keptByCompaction(scene, reason);
    if (!kept) return false;
    if (this.idleCompactions >= 2) throw overflow();
    scene.run.state = 'compacting';
    scene.events.compaction({ phase: 'start' });
    let completed = false;
    try {
      const done = await compact(scene, reason, kept, scene.run.stopped);
      completed = done.completed;
      const { tokensBefore, tokensAfter } = done.checkpoint;
      this.idleCompactions = tokensBefore - tokensAfter < tokensBefore * WORTHWHILE ? this.idleCompactions + 1 : 0;
      return true;
    } finally {
      scene.run.state = 'running';
      scene.events.compaction({ phase: 'end', completed, willRetry: false });
    }
  }
}
