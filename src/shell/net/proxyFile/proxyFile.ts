import { readFile } from 'node:fs/promises';
import { Worker } from 'node:worker_threads';

export type Question = [id: number, url: string];
export type Answer = [id: number, rules: string | undefined, failure?: string];

const LOADING_MS = 10_000;
const ANSWER_MS = 5_000;
const DIRECT = 'DIRECT';

/** A script that names the proxy for each address, as many offices have one. */
export class ProxyFile {
  private readonly waiting = new Map<number, (rules: string) => void>();
  private lastId = 0;
  private failed = false;
  private closing = false;

  /** Fails if the file is out of reach, as at home. */
  static async load(address: string, thread: string): Promise<ProxyFile> {
    return new ProxyFile(address, new Worker(thread, { workerData: await read(address) }));
  }

  private constructor(
    private readonly address: string,
    private readonly worker: Worker,
  ) {
    worker.unref();
    worker.on('message', ([id, rules, failure]: Answer) => {
      if (failure) console.warn(`[Shell] The proxy file ${address} failed: ${failure}`);
      this.waiting.get(id)?.(rules ?? DIRECT);
    });
    worker.on('error', error => this.fail(error.message));
  }

  /** Returns rules like "PROXY host:port; DIRECT". A script that fails counts as one that names no proxy. */
  ask(url: string): Promise<string> {
    if (this.failed) return Promise.resolve(DIRECT);
    const id = ++this.lastId;
    return new Promise<string>(resolve => {
      const late = setTimeout(() => this.fail('it does not answer.'), ANSWER_MS);
      this.waiting.set(id, rules => {
        clearTimeout(late);
        this.waiting.delete(id);
        resolve(rules);
        if (this.closing) this.close();
      });
      this.worker.postMessage([id, url] satisfies Question);
    });
  }

  /** Ends once the last question is answered. */
  close(): void {
    this.closing = true;
    if (this.waiting.size === 0) void this.worker.terminate();
  }

  private fail(reason: string): void {
    console.warn(`[Shell] The proxy file ${this.address} is left out: ${reason}`);
    this.failed = true;
    void this.worker.terminate();
    for (const answer of [...this.waiting.values()]) answer(DIRECT);
  }
}

async function read(address: string): Promise<string> {
  const url = new URL(address);
  if (url.protocol === 'file:') return readFile(url, 'utf8');
  const response = await fetch(url, { signal: AbortSignal.timeout(LOADING_MS) });
  if (!response.ok) throw new Error(`The server answered with ${response.status}.`);
  return response.text();
}
