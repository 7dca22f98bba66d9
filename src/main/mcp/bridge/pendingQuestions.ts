import { randomUUID } from 'node:crypto';
import type { AskUserAnswer, AskUserRequest } from '../types';

export const ASK_USER_TIMEOUT_MS = 120_000;

interface PendingQuestion {
  settle(answer: AskUserAnswer): void;
  timer: NodeJS.Timeout;
}

interface AskOptions {
  sessionKey?: string;
  command?: string;
  timeoutMs?: number;
  /** Aborted when the caller is gone, so that nobody needs the answer any more. */
  abandoned?: AbortSignal;
}

/** Keeps the questions that wait for the user. Each ends once: with an answer, or when the caller is gone. */
export class PendingQuestions {
  /** Called to show a question. Without it, every question is denied. */
  onAsked: ((request: AskUserRequest) => void) | null = null;
  /** Called to hide a question that needs no answer any more. */
  onWithdrawn: ((requestId: string) => void) | null = null;

  private readonly pending = new Map<string, PendingQuestion>();

  constructor(private readonly log: (level: 'INFO' | 'WARN', message: string) => void) {}

  async ask(
    questions: unknown[],
    { sessionKey, command, timeoutMs = ASK_USER_TIMEOUT_MS, abandoned }: AskOptions = {},
  ): Promise<AskUserAnswer> {
    const requestId = randomUUID();
    if (!this.onAsked) {
      this.log('WARN', 'AskUser callback not registered, denying');
      return { behavior: 'deny' };
    }
    this.log('INFO', `AskUser waiting for user response, requestId=${requestId}`);
    // Register it first, because `onAsked` may answer at once.
    const answered = new Promise<AskUserAnswer>(settle => {
      const timer = setTimeout(() => this.withdraw(requestId, 'timeout'), timeoutMs);
      this.pending.set(requestId, { settle, timer });
    });
    abandoned?.addEventListener('abort', () => this.withdraw(requestId, 'abandoned'));
    this.onAsked({ requestId, ...(sessionKey && { sessionKey }), questions, ...(command && { command }) });
    const answer = await answered;
    this.log('INFO', `AskUser resolved, requestId=${requestId} behavior=${answer.behavior}`);
    return answer;
  }

  /** Answers to other permission requests arrive here too. Their ids are unknown and ignored. */
  resolve(requestId: string, answer: AskUserAnswer): void {
    const question = this.pending.get(requestId);
    if (!question) return;
    clearTimeout(question.timer);
    this.pending.delete(requestId);
    question.settle(answer);
  }

  private withdraw(requestId: string, reason: 'timeout' | 'abandoned'): void {
    if (!this.pending.has(requestId)) return;
    this.log('INFO', `AskUser ${reason}, requestId=${requestId}`);
    this.resolve(requestId, { behavior: 'deny' });
    this.onWithdrawn?.(requestId);
  }
}
