import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Off } from '../types';

type Answer = (request: Request) => Promise<Response>;

/**
 * The browser knows no schemes of ours. Requests for them are sent on to a route of the window server that only
 * who knows the token of this run can use.
 */
export class Schemes {
  private answers = new Map<string, Answer>();
  readonly path = `/scheme/${randomBytes(24).toString('base64url')}/`;

  add(name: string, answer: Answer): Off {
    this.answers.set(name, answer);
    return () => this.answers.delete(name);
  }

  /** As patterns for the browser's requests. */
  get patterns(): string[] {
    return [...this.answers.keys()].map(name => `${name}:*`);
  }

  /** The route for an address of one of the schemes. */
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
      // A page among the user's files must not run under the window's own address.
      'content-security-policy': 'sandbox',
      'x-content-type-options': 'nosniff',
    });
    if (!answered.body) {
      response.end();
      return;
    }
    // Players leave in the middle whenever the user seeks.
    await pipeline(Readable.fromWeb(answered.body as any), response).catch(() => undefined);
  }
}
