import type { DocumentFailureReason } from './failure';

const MOST_TIME_MS = 60_000;

interface DocumentWorkerEvents<Answer> {
  onAnswer(answer: Answer): void;
  /** Nothing comes after this. */
  onFailure(reason: DocumentFailureReason): void;
}

/**
 * Reads a document aside from the page, for one view. Whatever the document does to it, the page lives on: a worker that
 * runs out of memory says nothing, so the time tells.
 */
export class DocumentWorker<Request, Answer extends object> {
  private readonly worker: Worker;
  private readonly events: DocumentWorkerEvents<Answer>;
  private patience: ReturnType<typeof setTimeout> | undefined;

  constructor(worker: Worker, events: DocumentWorkerEvents<Answer>) {
    this.worker = worker;
    this.events = events;
    worker.onmessage = ({ data }: MessageEvent<Answer | { failure: DocumentFailureReason }>) => {
      if ('failure' in data) this.fail(data.failure);
      else events.onAnswer(data);
    };
    worker.onerror = () => this.fail('artifactDocumentDamaged');
  }

  ask(request: Request): void {
    this.settled();
    this.patience = setTimeout(() => this.fail('artifactDocumentTooSlow'), MOST_TIME_MS);
    this.worker.postMessage(request);
  }

  /** Nothing more is awaited of it for now. */
  settled(): void {
    clearTimeout(this.patience);
  }

  dispose(): void {
    this.settled();
    this.worker.terminate();
  }

  private fail(reason: DocumentFailureReason): void {
    this.dispose();
    this.events.onFailure(reason);
  }
}
