import { CompactionReason, FailoverReason, parseConfigSize } from '@shared/runtime';
import { ModelFailure } from '../../models/failure';
import { openCalls } from '../../sessions/message';
import { cutMiddle } from '../../tools/results';
import type { RunScene } from '../scene';
import { compact, keptByCompaction, keptTokens, overflow } from './compaction';
import { requestTokens } from './conversation';
import { sumTokens, textTokens } from './tokens';

const FULL = 0.8;
/** Two compactions in a row that free less than this would be followed by a third, and a fourth. */
const WORTHWHILE = 0.2;

/** What every result may take, however full the conversation is. */
const LEAST_RESULT_TOKENS = 500;

/**
 * A tool's result as far as the conversation has room for it. Several long ones at once would else be summarised
 * before the model has seen any of them.
 */
export function cutToRoom(scene: RunScene, text: string): string {
  const tokens = textTokens(text);
  if (tokens <= LEAST_RESULT_TOKENS) return text;
  const { messages } = scene.transcript;
  // For the other calls, and for what the user may add.
  const spared = openCalls(messages).length * LEAST_RESULT_TOKENS;
  const room = scene.model.contextWindow * FULL - requestTokens(scene) - spared;
  // Where there is none, the conversation is shortened first, which leaves the latest results as they are.
  const latest = sumTokens(messages.slice(messages.findLastIndex(({ role }) => role === 'assistant')));
  const share = Math.max(LEAST_RESULT_TOKENS, room / 2, keptTokens(scene) - latest - spared);
  if (tokens <= share) return text;
  const half = Math.floor((text.length * share) / tokens / 2);
  return `${cutMiddle(text, half, half)}\n[shortened: this conversation has little room left; ask for smaller parts]`;
}

/** Keeps the conversation small enough for the model and for the disk. */
export class Room {
  private idleCompactions = 0;

  constructor(private readonly scene: RunScene) {}

  async make(): Promise<void> {
    const { model, transcript, config } = this.scene;
    const maxBytes = parseConfigSize(config.agents?.defaults?.compaction?.maxActiveTranscriptBytes ?? '');
    if (requestTokens(this.scene) > model.contextWindow * FULL) await this.compact(CompactionReason.Context);
    else if (maxBytes && transcript.bytes >= maxBytes) await this.compact(CompactionReason.Transcript);
  }

  /** The provider counts better than we do: what it finds too long is shortened and asked once more. */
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
