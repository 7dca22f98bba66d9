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
  /** Whoever asked is gone, and nobody would hear the answer. */
  abandoned?: AbortSignal;
}

/** Questions that wait for the user. Each is settled once: by an answer, or when nobody waits for one any more. */
export class PendingQuestions {
  /** Shows a question. Without it every question is denied at once. */
  onAsked: ((request: AskUserRequest) => void) | null = null;
  /** Takes a question off the screen that nobody answered. */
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
    // Entered before anybody hears of it: whoever shows the question may refuse it at once.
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

  /** Other kinds of permission requests are answered here too; their ids are unknown and mean nothing. */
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
