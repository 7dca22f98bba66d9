import { randomUUID } from 'node:crypto';
import type { AskUserAnswer, AskUserRequest } from '../types';

export const ASK_USER_TIMEOUT_MS = 120_000;

interface PendingQuestion {
  settle(answer: AskUserAnswer): void;
  timer: NodeJS.Timeout;
}

/** Questions that wait for the user. Each is settled once: by an answer, or by its time running out. */
export class PendingQuestions {
  /** Shows a question. Without it every question is denied at once. */
  onAsked: ((request: AskUserRequest) => void) | null = null;
  /** Takes a question off the screen that nobody answered. */
  onTimedOut: ((requestId: string) => void) | null = null;

  private readonly pending = new Map<string, PendingQuestion>();

  constructor(private readonly log: (level: 'INFO' | 'WARN', message: string) => void) {}

  async ask(questions: unknown[], sessionKey?: string, timeoutMs = ASK_USER_TIMEOUT_MS): Promise<AskUserAnswer> {
    const requestId = randomUUID();
    if (!this.onAsked) {
      this.log('WARN', 'AskUser callback not registered, denying');
      return { behavior: 'deny' };
    }
    this.log('INFO', `AskUser waiting for user response, requestId=${requestId}`);
    // Entered before anybody hears of it: whoever shows the question may refuse it at once.
    const answered = new Promise<AskUserAnswer>(settle => {
      const timer = setTimeout(() => this.timeOut(requestId), timeoutMs);
      this.pending.set(requestId, { settle, timer });
    });
    this.onAsked({ requestId, ...(sessionKey && { sessionKey }), questions });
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

  private timeOut(requestId: string): void {
    this.log('INFO', `AskUser timeout, requestId=${requestId}`);
    this.resolve(requestId, { behavior: 'deny' });
    this.onTimedOut?.(requestId);
  }
}
