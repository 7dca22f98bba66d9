import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Off } from '../types';

type Answer = (request: Request) => Promise<Response>;

/**
 * The browser doesn't know our schemes, so their requests are redirected to the window server. The path contains a
 * token that is new in each run.
 */
export class Schemes {
  private answers = new Map<string, Answer>();
  readonly path = `/scheme/${randomBytes(24).toString('base64url')}/`;

  add(name: string, answer: Answer): Off {
    this.answers.set(name, answer);
    return () => this.answers.delete(name);
  }

  /** Patterns of the requests that have to be redirected. */
  get patterns(): string[] {
    return [...this.answers.keys()].map(name => `${name}:*`);
  }

  /** Returns the redirected address, or undefined for other schemes. */
  route(url: string): string | undefined {
    const name = url.slice(0, url.indexOf(':')).toLowerCase();
    return this.answers.has(name) ? this.path + encodeURIComponent(url) : undefined;
  }

  async serve(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = decodeURIComponent(incoming.url!.slice(this.path.length));
    const answer = this.answers.get(url.slice(0, url.indexOf(':')).toLowerCase());
    if (!answer) {
      response.writeHead(404).end();
      return;
    }
    const headers = new Headers();
    for (const name of ['range', 'accept', 'if-range']) {
      const value = incoming.headers[name];
      if (typeof value === 'string') headers.set(name, value);
    }
    const answered = await answer(new Request(url, { method: incoming.method, headers }));
    response.writeHead(answered.status, {
      ...Object.fromEntries(answered.headers),
      // An HTML file of the user must not run with the rights of our window.
      'content-security-policy': 'sandbox',
      'x-content-type-options': 'nosniff',
    });
    if (!answered.body) {
      response.end();
      return;
    }
    // Video players disconnect whenever the user seeks.
    await pipeline(Readable.fromWeb(answered.body as any), response).catch(() => undefined);
  }
}
